/** The expressions that the hidden windows evaluate in a loaded deck page. */

/** Answers the `SlideCheckReport` of the page's first slide. `fonts` are those that the machine is asked for. */
export const slideCheckScript = (fonts: string[]) => `LX.ready.then(() => LX.check(0, ${JSON.stringify(fonts)}))`;

/** Answers a slide's list of `SlideTextBox`, once its picture no longer shows those texts. For the mode "chup". */
export const textBoxScript = (slide: number) => `lxTextBoxes(${slide})`;
