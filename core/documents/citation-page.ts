/** The page that a citation's key points to, as in …:p12:b3; 0 for a key that names none. */
export const citationPage = (key: string) => Number(/:p(\d{1,3}):b\d{1,5}$/.exec(key)?.[1] ?? 0);
