import "./Money.css";
import type { MoneyAmount } from "#core/base/values.ts";
import { formatMoney, formatMoneyRounded } from "../texts/formats.ts";
import { classes } from "./classes.ts";

/** `whole` rounds to đồng; the exact amount is the tooltip. */
export const Money = ({
  value,
  whole = false,
  className,
}: {
  value: MoneyAmount;
  whole?: boolean;
  className?: string;
}) => (
  <span className={classes("ui-money", className)} title={value}>
    {whole ? formatMoneyRounded(value) : formatMoney(value)}
  </span>
);
