/** The limits by which a page's text is trusted or sent to recognition. */
export const readingThresholds = {
  /** With fewer characters, a PDF page is likely a scan under a stamp or a watermark. */
  minCharsPage: 200,
  minCharsSlide: 50,
  maxBrokenRatio: 0.005,
  /** A text with no more signs of a legacy encoding than this has them by chance. */
  maxLegacyRatio: 0.01,
  /** The share of valid syllables in clean text, and in text that is still worth laying out. */
  minSyllableRatio: 0.95,
  minUsableSyllableRatio: 0.8,
  /** A smaller picture holds no line of text, and is not worth a probe. */
  minImageRatio: 0.01,
  /** From this share of pictures on, a page is not text only, and its pictures are worth a probe. */
  maxImageRatio: 0.3,
  /** Text that covers less than this share of what the pictures beside it cover is a header, a footer or a watermark. */
  dwarfedTextRatio: 0.1,
  /** Pictures of this share that are painted over a page's text are the page, as in a scan with a margin around it. */
  pageSizedImageRatio: 0.7,
};

export const minCharsOf = (slide: boolean) =>
  slide ? readingThresholds.minCharsSlide : readingThresholds.minCharsPage;
