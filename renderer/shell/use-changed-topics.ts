import { useEffect, useEffectEvent } from "react";
import type { ChangeTopic } from "#core/base/channels.ts";
import { subscribeChanged } from "./bridge.ts";

/** Calls the newest `callback` for every announced change of one of the topics, while the component is shown. */
export function useChangedTopics(topics: readonly ChangeTopic[], callback: (topic: ChangeTopic) => void) {
  const list = topics.join(",");
  const onTopic = useEffectEvent(callback);
  useEffect(() => {
    if (list === "") return;
    const wanted = list.split(",");
    return subscribeChanged((topic) => {
      if (wanted.includes(topic)) onTopic(topic);
    });
  }, [list]);
}
