/** The drawings and models of the demonstration deck, written as the slide prompts ask: colours by role, sizes as shown. */

const ink = (role: string, width: number, more = "") =>
  `style="fill:none;stroke:${role};stroke-width:${width};stroke-linecap:round;${more}"`;
/**
 * Colours are CSS variables, so a drawing takes them from the page around it and must be placed
 * inline there.
 */
const ACCENT = "var(--lx-nhan)";
const SECOND = "var(--lx-nhan2)";

/**
 * The viewBox equals the size, so one unit is one pixel at the natural size. Extra attributes are
 * appended directly and must start with a space.
 */
const drawing = (width: number, height: number, content: string, attributes = "") =>
  `<svg viewBox="0 0 ${width} ${height}" width="${width}" height="${height}"${attributes}>${content}</svg>`;

const label = (x: number, y: number, text: string, fill = "currentColor") =>
  `<text x="${x}" y="${y}" style="fill:${fill};font-size:24px;text-anchor:middle">${text}</text>`;

/** Two jets of water, each a parabola: the higher, the narrower. The fourth pair catches the sun. */
function jets(n: number) {
  // Side is 1 or −1 and mirrors the arc about x = 260. The peak lies halfway up to the control
  // point, 78 px for each n: the first jet rises 78 and lands 248 away, the fifth rises 390 and
  // lands 120 away.
  const jet = (side: number) =>
    `M260 450Q${260 + side * (140 - n * 16)} ${450 - n * 156} ${260 + side * (280 - n * 32)} 450`;
  return `<path d="${jet(1)}${jet(-1)}" ${n === 4 ? ink(SECOND, 8) : ink("currentColor", 3, `opacity:.${n + 2}`)}/>`;
}

const BASIN = `<path d="M4 452H516M70 480H450M160 508H360" ${ink("currentColor", 4, "opacity:.5")}/>`;
/**
 * The basin comes last so that it is painted over the feet of the jets.
 */
export const FOUNTAIN = drawing(520, 520, [1, 2, 3, 4, 5].map(jets).join("") + BASIN);

/** 64 px a unit, with the origin at (200, 390). */
const AXES =
  `<path d="${[-2, -1, 1, 2, 3, 4, 5, 6].map((x) => `M${200 + x * 64} 20V530`).join("")}${[-2, -1, 1, 2, 3, 4, 5].map((y) => `M30 ${390 - y * 64}H630`).join("")}" ${ink("var(--lx-vien)", 1)}/>` +
  `<path d="M30 390H630l-14-7m14 7l-14 7M200 530V20l-7 14m7-14l7 14" ${ink("currentColor", 2.5)}/>` +
  label(622, 424, "x") +
  label(174, 36, "y") +
  label(180, 420, "O");

/** The graph of y = x² − 4x + 3. */
export const PARABOLA = drawing(
  660,
  550,
  `${AXES}<path d="M328 30V530" ${ink(SECOND, 3, "stroke-dasharray:4 10")}/>` +
    `<path d="M168 54Q328 854 488 54" ${ink(ACCENT, 6)}/><circle cx="328" cy="454" r="11" style="fill:${SECOND}"/>` +
    label(396, 494, "I(2; −1)") +
    label(374, 120, "x = 2") +
    label(250, 420, "1") +
    label(406, 420, "3"),
  ' data-lx-noi="noi-6"',
);

/**
 * Draws y = a(x − 2)² + 1 on the same axes, with its fixed vertex at pixel (328, 326). The path
 * has no shape until draw runs. Reach is the half width in units, at most 4, and shrinks so that
 * the curve stays within 4.6 units above or 3.1 below the vertex: a = 1 gives about 2.14. At a = 0
 * the division gives infinity, the cap applies and the line is flat. The script also needs an
 * input, a button and a .so-doc element inside S, which this html doesn't contain.
 */
export const MOVING_PARABOLA = {
  html: drawing(
    660,
    550,
    `${AXES}<path class="duong" ${ink(ACCENT, 6)}/><circle cx="328" cy="326" r="11" style="fill:${SECOND}"/>`,
    ' data-lx-noi="noi-6"',
  ),
  js: `const slider = S.querySelector("input"), readout = S.querySelector(".so-doc"), curve = S.querySelector(".duong");
function draw() {
  const a = Number(slider.value), reach = Math.min(4, Math.sqrt((a > 0 ? 4.6 : 3.1) / Math.abs(a)));
  const rise = a * reach * reach * 64;
  curve.setAttribute("d", \`M\${328 - reach * 64} \${326 - rise}Q328 \${326 + rise} \${328 + reach * 64} \${326 - rise}\`);
  readout.textContent = "a = " + LX.fmt(a, 1).replace("-", "−");
}
function reset() { slider.value = 1; draw(); }
slider.addEventListener("input", draw);
S.querySelector("button").addEventListener("click", reset);
return { enter: reset };`,
};

/**
 * The dish has height r² / 10, so its focus lies at 10 / 4 = 2.5, where the receiver sits; change
 * one and the other must follow. Six vertical rays come down at radius 3, meet the metal at height
 * 0.9 and go on to the focus. The clone matters because setY changes the vector in place and would
 * move the hit point itself. S, LX and THREE must be in scope when the script runs.
 */
export const DISH = {
  html: '<div class="canh" style="width:820px;height:540px"></div>',
  js: `const view = LX.view3d(S.querySelector(".canh"), { r: 12, phi: 1.2, target: new THREE.Vector3(0, 1.9, 0) });
const colour = (role) => new THREE.Color(getComputedStyle(S).getPropertyValue(role).trim());
const height = (r) => (r * r) / 10, focus = new THREE.Vector3(0, 2.5, 0);
const profile = Array.from({ length: 21 }, (_, i) => new THREE.Vector2(i / 5, height(i / 5)));
const metal = new THREE.MeshPhongMaterial({ color: colour("--lx-nhan"), side: THREE.DoubleSide, shininess: 60 });
view.scene.add(new THREE.Mesh(new THREE.LatheGeometry(profile, 48), metal));
const light = new THREE.MeshBasicMaterial({ color: colour("--lx-nhan2") });
const ray = (from, to) => view.scene.add(new THREE.Mesh(new THREE.TubeGeometry(new THREE.LineCurve3(from, to), 1, 0.035), light));
for (let i = 0; i < 6; i++) {
  const hit = new THREE.Vector3(3 * Math.cos((i * Math.PI) / 3), height(3), 3 * Math.sin((i * Math.PI) / 3));
  ray(hit.clone().setY(4.6), hit);
  ray(hit, focus);
}
const receiver = new THREE.Mesh(new THREE.SphereGeometry(0.26, 24, 16), light);
receiver.position.copy(focus);
view.scene.add(receiver);`,
};
