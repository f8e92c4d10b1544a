/*
 * Draws numbered steps joined by links, and reports the value of the step that is clicked. It
 * holds no state: the position of `value` in `steps` decides which step is current and which ones
 * before it count as done.
 */
import "./Stepper.css";
import { Fragment } from "react";
import { classes } from "./classes.ts";
import { Icon } from "./icons.tsx";

/** Any step may be chosen at any time; whether that leads somewhere is up to the screen. */
export function Stepper<Value extends string>({
  label,
  steps,
  empty,
  value,
  onChange,
}: {
  label: string;
  steps: readonly { value: Value; label: string; count?: number }[];
  /** A step without a count that holds nothing yet, and so is not done. */
  empty?: Value;
  value: Value;
  onChange: (value: Value) => void;
}) {
  // Is -1 when no step has this value; then no step is current and none is done.
  const current = steps.findIndex((step) => step.value === value);
  return (
    <nav className="ui-stepper" aria-label={label}>
      <ol className="ui-stepper__steps">
        {steps.map((step, index) => {
          const text = step.count === undefined ? step.label : `${step.label} (${step.count})`;
          // Lying before the current step is not enough: a count of 0 or the value `empty` keeps
          // the number in place of the check mark. With the third step current and a count of 0 on
          // the second, only the first is done.
          const done = index < current && step.count !== 0 && step.value !== empty;
          return (
            <Fragment key={step.value}>
              {index > 0 && (
                <li
                  className={classes("ui-stepper__link", index <= current && "ui-stepper__link--done")}
                  aria-hidden="true"
                />
              )}
              <li>
                <button
                  type="button"
                  className={classes("ui-stepper__step", done && "ui-stepper__step--done")}
                  aria-label={`${index + 1}. ${text}`}
                  aria-current={index === current ? "step" : undefined}
                  onClick={() => onChange(step.value)}
                >
                  <span className="ui-stepper__dot">{done ? <Icon name="check" size={12} /> : index + 1}</span>
                  <span className="ui-stepper__label">{text}</span>
                </button>
              </li>
            </Fragment>
          );
        })}
      </ol>
    </nav>
  );
}
