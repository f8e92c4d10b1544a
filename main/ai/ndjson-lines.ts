/** Cuts a text that arrives in pieces into its lines, without their line ends. */
export function NdjsonLines() {
  let tail = "";
  const withoutReturn = (line: string) => (line.endsWith("\r") ? line.slice(0, -1) : line);
  return {
    /** The lines that this piece completes. */
    push(text: string) {
      const lines = text.split("\n");
      lines[0] = tail + lines[0];
      tail = lines.pop()!;
      return lines.map(withoutReturn);
    },
    /** A last line that no line feed ended. */
    end() {
      const last = withoutReturn(tail);
      tail = "";
      return last === "" ? [] : [last];
    },
  };
}
