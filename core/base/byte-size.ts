/** How many bytes texts and records take: the size limits of what is sent to the assistant and to the backend. */

export const utf8Length = (text: string) => new TextEncoder().encode(text).length;

/** Of the value as compact JSON. */
export const jsonUtf8Size = (value: unknown) => utf8Length(JSON.stringify(value));

/** Of the value as JSON with one space of indentation, the form in which a feedback report is limited. */
export const reportJsonBytes = (value: unknown) => utf8Length(JSON.stringify(value, null, 1));
