import "./MoreDots.css";

/** What a menu of further actions shows on its button. */
export const MoreDots = () => (
  <span className="lx-dots" aria-hidden="true">
    <span />
    <span />
    <span />
  </span>
);
