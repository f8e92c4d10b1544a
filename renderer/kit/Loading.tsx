/*
 * A spinner and its words in a status region, which screen readers announce politely.
 */
import "./Loading.css";
import { Spinner } from "./Spinner.tsx";

export const Loading = ({ label = "Đang tải…" }: { label?: string }) => (
  <div className="ui-loading" role="status">
    <Spinner />
    {label}
  </div>
);
