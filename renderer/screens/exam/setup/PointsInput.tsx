import { useState } from "react";
import { formatPoints } from "#core/exam/points.ts";
import { Points } from "#core/exam/setup.ts";
import { Input } from "../../../kit/Input.tsx";
import { appMessages } from "../../../texts/app-messages.ts";
import { parsePoints } from "./edits.ts";

/** A field for hundredths of a point. What cannot be read stays in the field, marked, and changes nothing. */
export function PointsInput({
  label,
  value,
  disabled,
  onChange,
}: {
  label: string;
  value: number;
  disabled?: boolean;
  onChange: (value: number) => void;
}) {
  /** The text counts for as long as the value is the one that it was typed over. */
  const [typed, setTyped] = useState({ text: formatPoints(value), value });
  if (typed.value !== value) setTyped({ text: formatPoints(value), value });
  const isWrong = parsePoints(typed.text) === null;

  function type(text: string) {
    const points = Points.safeParse(parsePoints(text)).data;
    setTyped({ text, value: points ?? value });
    if (points !== undefined) onChange(points);
  }

  return (
    <Input
      label={label}
      inputMode="decimal"
      disabled={disabled}
      error={isWrong}
      hint={isWrong && appMessages.invalidInput(label)}
      value={typed.text}
      onChange={({ target }) => type(target.value)}
    />
  );
}
