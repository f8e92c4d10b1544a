import { Component, type ReactNode } from "react";
import { ErrorState } from "../kit/ErrorState.tsx";
import { appTexts } from "../texts/app-texts.ts";

/** A screen that fails while it is drawn says so; the frame around it stays, and the other screens with it. */
export class ScreenGuard extends Component<{ children: ReactNode }> {
  override state = { failed: false };

  static getDerivedStateFromError = () => ({ failed: true });

  override render() {
    if (!this.state.failed) return this.props.children;
    return (
      <div className="lx-page">
        <ErrorState message={appTexts.appError} onRetry={() => this.setState({ failed: false })} />
      </div>
    );
  }
}
