import { expect, test } from "vitest";
import { mathmlToOmml, texToOmml } from "./office-math.ts";

/** The structure in short: name[content] for an element, its bare value for a property, and the text of the runs. */
function sketch(tex: string) {
  const math = texToOmml(tex);
  if (!math.ok) return null;
  return math.xml
    .replace(/<m:rPr>.*?<\/m:rPr>|<\/?m:(?:oMath|r|t|\w+Pr|mcs?)(?: [^>]*)?>/g, "")
    .replace(/<m:\w+ m:val="(.*?)"\/>/g, "$1 ")
    .replace(/<m:(\w+)>/g, "$1[")
    .replace(/<\/m:\w+>/g, "]")
    .replaceAll("\u200b", "∅");
}

const tex = String.raw;

test.each([
  [tex`\binom{n}{2}`, "d[( ) e[f[noBar num[n]den[2]]]]"],
  [tex`\sqrt[3]{x}\sqrt2`, "rad[deg[3]e[x]]rad[1 deg[]e[2]]"],
  ["(x+1)^2", "sSup[e[d[( ) e[x+1]]]sup[2]]"],
  ["[0;1)", "d[[ ) e[0;1]]"],
  ["||x|-1|", "d[| | e[d[| | e[x]]−1]]"],
  ["P(A|B))", "Pd[( ) e[A∣B]])"],
  [tex`\begin{cases}x&y\\z\end{cases}`, "d[{  e[m[2 left mr[e[x]e[y]]mr[e[z]e[∅]]]]]"],
  [tex`\left.x\right|_0^1`, "sSubSup[e[d[ | e[x]]]sub[0]sup[1]]"],
  ["A+{}_{92}^{235}U", "A+sPre[sub[92]sup[235]e[U]]"],
  [tex`\ce{^{14}C}`, "sPre[sub[∅]sup[14]e[C]]"],
  ["x{}^2", "sSup[e[x]sup[2]]"],
  ["{}^2", "sSup[e[∅]sup[2]]"],
  [tex`\ce{Fe(OH)2 -> FeO}`, "FesSub[e[d[( ) e[OH]]]sub[2]]→FeO"],
  [tex`\xrightarrow{t^\circ}`, "limUpp[e[→]lim[t°]]"],
  [tex`\int_0^1 2x+1`, "nary[∫ subSup sub[0]sup[1]e[2x]]+1"],
  [tex`\sum_i\sum a`, "nary[∑ undOvr 1 sub[i]sup[]e[nary[∑ undOvr 1 1 sub[]sup[]e[a]]]]"],
  [tex`\lim_{x\to0}\log_2 x`, "func[fName[limLow[e[lim]lim[x→0]]]e[func[fName[sSub[e[log]sub[2]]]e[x]]]]"],
  [tex`\overrightarrow{AB}\overline{z}`, "acc[\u20d7 e[AB]]acc[\u0305 e[z]]"],
  [tex`f'(x)\quad\text{nếu x < 0}`, "f′d[( ) e[x]]\u2003nếu\u00a0x\u00a0&lt;\u00a00"],
  [tex`A\not\subset B\not\equiv C\not\vdots 3`, "A\u2284B\u2262C\u2009⋮\u0338\u20093"],
  [tex`\boxed{x}`, null],
  [tex`\frac{1}{`, null],
  [tex`\href{https://example.com}{x}\includegraphics{a}`, tex`∖href∖includegraphics`],
])("%s", (formula, structure) => expect(sketch(formula)).toBe(structure));

test("variables are italic, names and numbers upright, and an operator without its operands is a character", () => {
  const math = texToOmml(tex`=\sin x-0,5\mathbb{R}+`);
  const runs = [...(math.ok ? math.xml : "").matchAll(/<m:r>(.*?)<m:t [^>]*>(.*?)</g)];
  expect(runs.map(([, style, text]) => [text, ...(style!.match(/lit|(?<=val=")[\w-]+/g) ?? [])].join(" "))).toEqual([
    "= lit p",
    "sin lit p",
    "x",
    "− p",
    "0,5 p",
    "ℝ double-struck p",
    "+ lit p",
  ]);
});

test.each([
  "<math><!-- x --></math>",
  "<math><mi>x</mo></math>",
  "<math><mi>x</mi>",
  "<math><mi>&nbsp;</mi></math>",
  "<math><mi>&#x110000;</mi></math>",
  "<math>x<mi>y</mi></math>",
  "<math><mfrac><mi>x</mi></mfrac></math>",
  "<math><msubsup><mi>x</mi><mi>y</mi></msubsup></math>",
  "<math><mtable><mi>x</mi></mtable></math>",
  "<math/><math/>",
])("%s is refused as a whole", (mathml) => expect(mathmlToOmml(mathml)).toEqual({ ok: false }));
