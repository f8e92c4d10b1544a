/** The outermost part of the interface: it reads the session, without which no screen can be drawn. */
import { useLayoutEffect } from "react";
import type { Session } from "#core/app/session.ts";
import type { IpcErrorCode } from "#core/base/errors.ts";
import { Banner } from "../kit/Banner.tsx";
import { SessionContext } from "../shell/session.ts";
import { useCommandQuery } from "../shell/use-command-query.ts";
import { appTexts } from "../texts/app-texts.ts";
import { errorMessage } from "../texts/error-messages.ts";
import { OpeningPage } from "./OpeningPage.tsx";
import { WorkspaceLoader } from "./WorkspaceLoader.tsx";

export function AppRoot() {
  const { data: session, error } = useCommandQuery("getSession", {}, { domains: ["session", "window"] });
  usePlatformAttributes(session);

  if (session) {
    return (
      <SessionContext value={session}>
        <WorkspaceLoader session={session} />
      </SessionContext>
    );
  }
  return error ? <CannotOpenPage code={error.code} /> : <OpeningPage />;
}

/** Lets the styles follow the system and the state of the window. */
function usePlatformAttributes(session: Session | undefined) {
  const { platform, glass, fullScreen } = session ?? {};
  useLayoutEffect(() => {
    if (!platform) return;
    const { dataset } = document.documentElement;
    Object.assign(dataset, { platform, glass, fullscreen: fullScreen });
    return () => {
      for (const name of ["platform", "glass", "fullscreen"]) delete dataset[name];
    };
  }, [platform, glass, fullScreen]);
}

const CannotOpenPage = ({ code }: { code: IpcErrorCode }) => (
  <main className="lx-page lx-page--closed lx-stack">
    <h1>{appTexts.cannotOpen}</h1>
    <Banner tone="error">{errorMessage(code)}</Banner>
  </main>
);
