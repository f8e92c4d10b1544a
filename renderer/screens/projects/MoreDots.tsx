import "./MoreDots.css";

/** Three dots: what a menu of further actions shows on its button. */
export const MoreDots = () => <span className="lx-dots" aria-hidden="true" />;
