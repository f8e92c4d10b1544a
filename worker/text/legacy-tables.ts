/**
 * The four 8-bit encodings in which Vietnamese was typed before Unicode. Their fonts draw Vietnamese letters at the
 * places of other characters, so a file holds "ViÖt" where the page shows "Việt".
 */

/** Rows of 32 letters for the bytes from 128 up; a dot marks a byte that the encoding leaves alone. */
const upperHalf = (rows: string[]) =>
  new Map([...rows.join("")].flatMap((letter, index) => (letter === "." ? [] : [[128 + index, letter] as const])));

/** TCVN 5712:1993, VN3. It has no toned capitals: those came from fonts that draw every letter as a capital. */
const TCVN3_TABLE = upperHalf([
  "................................",
  ".ĂÂÊÔƠƯĐăâêôơưđ......àảãáạ.ằẳẵắ.",
  "......ặầẩẫấậè.ẻẽéẹềểễếệìỉ...ĩíịò",
  ".ỏõóọồổỗốộờởỡớợù.ủũúụừửữứựỳỷỹýỵ.",
]);

const VPS_TABLE = upperHalf([
  "ÀẢÃẤẦẨọỗĂếềểệẮẰẲẾ..ỀỂỄỐỒỔỖýỷỵỚỜỞ",
  ".ắằẳẵặỠớÙờởỡŨỨợỪổỬỲỸÍÌộỈĨÓửữÒỎÕự",
  "ầÁÂấẩẫậđẻÉÊẹỉễịỹƯỦồốÔỏơÈừứÚũưÝẺ.",
  "àáâãảạă.èéêẽìí.ĩẴĐòóôõ.Ơụùúủ.ỶẼỳ",
]);

/** RFC 1456. Six capitals did not fit into the upper half and took the places of control codes. */
const VISCII_TABLE = new Map([
  ...[2, 5, 6, 20, 25, 30].map((byte, index) => [byte, "ẲẴẪỶỸỴ"[index]!] as const),
  ...upperHalf([
    "ẠẮẰẶẤẦẨẬẼẸẾỀỂỄỆỐỒỔỖỘỢỚỜỞỊỎỌỈỦŨỤỲ",
    "ÕắằặấầẩậẽẹếềểễệốồổỗỠƠộờởịỰỨỪỬơớƯ",
    "ÀÁÂÃẢĂẳẵÈÉÊẺÌÍĨỳĐứÒÓÔạỷừửÙÚỹỵÝỡư",
    "àáâãảăữẫèéêẻìíĩỉđựòóôõỏọụùúũủýợỮ",
  ]),
]);

/** The encodings with one byte to a letter. */
export const BYTE_TABLES = { tcvn3: TCVN3_TABLE, vps: VPS_TABLE, viscii: VISCII_TABLE };
export type ByteEncoding = keyof typeof BYTE_TABLES;

/** Bytes that stand for a letter in both of its cases. */
export const CASELESS_POSITIONS: Record<ByteEncoding, ReadonlySet<number>> = {
  tcvn3: new Set([...TCVN3_TABLE.keys()].filter((byte) => byte >= 181)),
  vps: new Set([134, 140, 156, 165, 174, 182, 187, 191, 197, 198, 203, 206, 229, 248]),
  viscii: new Set(),
};

/** VNI writes most letters as a base and a mark character: the five tones alone, with a circumflex, with a breve. */
const TONES = "øùûõï";
const CIRCUMFLEX_TONES = "âàáåãä";
const BREVE_TONES = "êèéúüë";

const VNI_SMALL_LETTERS: [base: string, marks: string, letters: string][] = [
  ["a", TONES + CIRCUMFLEX_TONES + BREVE_TONES, "àáảãạâầấẩẫậăằắẳẵặ"],
  ["e", TONES + CIRCUMFLEX_TONES, "èéẻẽẹêềếểễệ"],
  ["o", TONES + CIRCUMFLEX_TONES, "òóỏõọôồốổỗộ"],
  ["u", TONES, "ùúủũụ"],
  ["y", TONES, "ỳýỷỹ"],
  ["ô", TONES, "ờớởỡợ"],
  ["ö", TONES, "ừứửữự"],
  ["", "ìíñóôöæòî", "ìíđĩơưỉịỵ"],
];

/** From one or two characters to a letter. A capital takes the capital form of its mark. */
export const VNI_TABLE = new Map(
  VNI_SMALL_LETTERS.flatMap(([base, marks, letters]) =>
    [...letters].flatMap((letter, index): [string, string][] => [
      [base + marks[index], letter],
      [(base + marks[index]).toUpperCase(), letter.toUpperCase()],
    ]),
  ),
);

/** What Windows-1252 has from byte 128 to 159, where ISO 8859-1 has control codes. */
const WINDOWS_1252_HIGH = new Map(
  [...upperHalf(["€.‚ƒ„…†‡ˆ‰Š‹Œ.Ž..‘’“”•–—˜™š›œ.žŸ"])].map(([byte, char]) => [char, byte]),
);

/** Some PDF writers name three glyphs of a legacy font as the minus, the Greek mu and the bullet operator. */
const BYTES_OF_HIGH_CHARS = new Map([...WINDOWS_1252_HIGH, ["\u2212", 0xad], ["\u03bc", 0xb5], ["\u2219", 0xb7]]);

/** The byte that an old file held where a reader of today sees this character. */
export function byteOfChar(char: string): number | null {
  const code = char.codePointAt(0)!;
  return code <= 0xff ? code : (BYTES_OF_HIGH_CHARS.get(char) ?? null);
}

const LETTER_WITHOUT_BYTE = new RegExp(
  `(?![${[...BYTES_OF_HIGH_CHARS.keys()].join("")}])[\\u0100-\\u036f\\u1e00-\\u1eff]`,
);

/** Whether all its Latin letters are bytes. Only such a text can be in a legacy encoding; an "α" or "≤" may stand in it. */
export const isByteText = (text: string) => !LETTER_WITHOUT_BYTE.test(text);

const INNOCENT_CHARS = new Set([...VNI_TABLE.values(), ..."\u00a0°±×÷²³¼½¾«»©®§·"]);

/** Characters that betray unconverted text: all that the encodings use, less Vietnamese letters and common symbols. */
export const LEGACY_SIGN_CHARS = new Set(
  [
    ...Object.values(BYTE_TABLES).flatMap((table) => [...table.keys()].map((byte) => String.fromCharCode(byte))),
    ...[...VNI_TABLE.keys()].join(""),
  ].filter((char) => char >= "\x80" && !INNOCENT_CHARS.has(char)),
);
