/** The Vietnamese syllable: an optional onset, a rhyme and a tone. Every judgement of a text rests on it. */

const VIETNAMESE_ONSETS = "ngh ng nh gh gi kh ch ph th tr qu b c d đ g h k l m n p r s t v x".split(" ");

const VIETNAMESE_RHYMES = new Set(
  `a ac ach ai am an ang anh ao ap at au ay
  ăc ăm ăn ăng ăp ăt
  âc âm ân âng âp ât âu ây
  e ec em en eng eo ep et
  ê êch êm ên ênh êp êt êu
  i ia ich iêc iêm iên iêng iêp iêt iêu im in inh ip it iu
  o oa oac oach oai oam oan oang oanh oao oap oat oay oăc oăm oăn oăng oăp oăt
  oc oe oem oen oeo oet oi om on ong ooc oong op ot
  ô ôc ôi ôm ôn ông ôp ôt
  ơ ơi ơm ơn ơp ơt
  u ua uân uâng uât uây uc uê uêch uênh ui um un ung uôc uôi uôm uôn uông uôt
  up ut uy uya uych uyên uyêt uynh uyp uyt uyu uơ
  ư ưa ưc ưi ưm ưn ưng ươc ươi ươm ươn ương ươp ươt ươu ưt ưu
  y yêm yên yêng yêt yêu`.split(/\s+/),
);

const TONES = { "\u0301": "acute", "\u0300": "grave", "\u0309": "hook", "\u0303": "tilde", "\u0323": "dot" } as const;
const TONE_MARK = /[\u0300\u0301\u0303\u0309\u0323]/g;
type Tone = (typeof TONES)[keyof typeof TONES] | "none";

const STOP_FINAL = /(?:c|ch|p|t)$/;
const TONES_OF_STOP_FINALS: readonly Tone[] = ["none", "acute", "dot"];

const VIETNAMESE_LETTER = /[ăâđêôơưàáảãạằắẳẵặầấẩẫậèéẻẽẹềếểễệìíỉĩịòóỏõọồốổỗộờớởỡợùúủũụừứửữựỳýỷỹỵ]/i;

/** Whether a composed text holds a letter that English lacks. */
export const hasVietnameseLetter = (text: string) => VIETNAMESE_LETTER.test(text);

/** The word without its tone mark, and the tone; null when it has two. */
function splitSyllableTone(word: string): { bare: string; tone: Tone } | null {
  const decomposed = word.normalize("NFD");
  const [mark, second] = decomposed.match(TONE_MARK) ?? [];
  if (second) return null;
  const tone = mark ? TONES[mark as keyof typeof TONES] : "none";
  return { bare: decomposed.replace(TONE_MARK, "").normalize("NFC"), tone };
}

function parsesAsSyllable(word: string) {
  const split = splitSyllableTone(word.toLowerCase());
  if (!split) return false;
  const { bare, tone } = split;
  const isRhyme = (rhyme: string) =>
    VIETNAMESE_RHYMES.has(rhyme) && (!STOP_FINAL.test(rhyme) || TONES_OF_STOP_FINALS.includes(tone));
  const followsOnset = (onset: string, rest: string) =>
    // "gi" and "qu" may share their vowel with the rhyme: gì, giếng, quyển.
    isRhyme(rest) || (onset === "gi" && isRhyme(`i${rest}`)) || (onset === "qu" && rest !== "" && isRhyme(`u${rest}`));
  return (
    isRhyme(bare) ||
    VIETNAMESE_ONSETS.some((onset) => bare.startsWith(onset) && followsOnset(onset, bare.slice(onset.length)))
  );
}

/** "nghiêng" with its marks written apart, and a little more. */
const LONGEST_SYLLABLE = 12;
/** The language has some seven thousand syllables in use, so a book asks the same questions again and again. */
const verdicts = new Map<string, boolean>();
const MAX_VERDICTS = 50_000;

/** Any onset combines with any rhyme: the spelling rules for c, k and q play no part. */
export function isVietnameseSyllable(word: string) {
  if (word.length > LONGEST_SYLLABLE) return false;
  let verdict = verdicts.get(word);
  if (verdict === undefined) {
    if (verdicts.size >= MAX_VERDICTS) verdicts.clear();
    verdict = parsesAsSyllable(word);
    verdicts.set(word, verdict);
  }
  return verdict;
}
