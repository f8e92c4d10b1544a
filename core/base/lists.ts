/** What the language lacks for lists of numbers. */

export const sum = (numbers: readonly number[]) => numbers.reduce((total, number) => total + number, 0);

/** 0, 1, … up to `length` − 1. */
export const range = (length: number) => Array.from({ length }, (_, index) => index);
