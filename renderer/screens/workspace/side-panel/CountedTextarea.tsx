import type { ComponentProps } from "react";
import { Textarea } from "../../../kit/Textarea.tsx";
import { formatInteger } from "../../../texts/formats.ts";

type Counted = { value: string; maxLength: number; onText: (text: string) => void };

/** The one field of its dialog: it takes the focus, and says how much room is left. */
export const CountedTextarea = ({ onText, ...field }: ComponentProps<typeof Textarea> & Counted) => (
  <Textarea
    {...field}
    autoFocus
    hint={`${formatInteger(field.value.length)}/${formatInteger(field.maxLength)} ký tự`}
    onChange={({ target }) => onText(target.value)}
  />
);
