/** Without bounds, to a fraction from 0 to 1. */
export const clamp = (value: number, least = 0, most = 1) => Math.min(most, Math.max(least, value));
