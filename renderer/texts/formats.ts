/** Money, numbers and names as Vietnamese teachers write them: 1.234.567,5 ₫. */
import type { Honorific, Session } from "#core/app/session.ts";
import type { TokenUsage } from "#core/base/values.ts";

const groupThousands = (digits: string) => digits.replace(/(?<=\d)(?=(?:\d{3})+$)/g, ".");

/** Money stays text from the backend to the screen: a number would lose đồng. */
export function formatDecimal(amount: string) {
  const [whole = "", fraction = ""] = amount.split(".");
  const decimals = fraction.replace(/0+$/, "");
  return groupThousands(whole || "0") + (decimals && `,${decimals}`);
}

export const formatMoney = (amount: string) => `${formatDecimal(amount)} ₫`;

/** To whole đồng, halves away from zero. */
export function roundDecimalString(amount: string) {
  const [whole = "", fraction = ""] = amount.replace("-", "").split(".");
  const rounded = BigInt(whole) + (fraction >= "5" ? 1n : 0n);
  return amount.startsWith("-") && rounded > 0n ? `-${rounded}` : `${rounded}`;
}

export const formatMoneyRounded = (amount: string) => formatMoney(roundDecimalString(amount));

export const formatInteger = (count: number) => groupThousands(String(count));

/** 85.50 reads 85,50. */
export const decimalComma = (text: string) => text.replace(".", ",");

export const formatPercent = (percent: string | null) => (percent === null ? "" : `${decimalComma(percent)}%`);

export const tokenTotal = (usage: TokenUsage) =>
  usage.inputTokens + usage.outputTokens + usage.cacheWriteTokens + usage.cacheReadTokens;

export const honorificWords: Record<Honorific, string> = { thay: "thầy", co: "cô" };

/** The teacher as screens show them. */
export const profileOf = ({ profile, accountName }: Pick<Session, "profile" | "accountName">) => ({
  name: profile?.name ?? accountName,
  honorific: profile?.honorific ?? null,
  avatar: profile?.avatar ?? null,
});

/** Letters for a cover, from the first two words that have a letter or digit. */
export function initials(name: string) {
  const words = name.split(/\s+/).filter((word) => /[\p{L}\p{N}]/u.test(word));
  const letters = words.slice(0, 2).map((word) => [...word][0]!.toUpperCase());
  return letters.join("") || "LX";
}
