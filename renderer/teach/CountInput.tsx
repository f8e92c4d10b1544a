import type { ComponentProps } from "react";
import { Input } from "../kit/Input.tsx";

/** A small whole number. Whatever is typed, the field holds one between 0 and `max`. */
export const CountInput = ({
  max,
  onCount,
  ...rest
}: Omit<ComponentProps<typeof Input>, "onChange"> & {
  value: number;
  max: number;
  onCount: (count: number) => void;
}) => (
  <Input
    {...rest}
    inputMode="numeric"
    autoComplete="off"
    onFocus={({ target }) => target.select()}
    onChange={({ target }) => onCount(Math.min(max, Number(target.value.replace(/\D/g, ""))))}
  />
);
