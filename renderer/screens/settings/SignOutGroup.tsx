import { useState } from "react";
import { isSignOutPhrase } from "#core/app/commands.ts";
import type { StoreSummary } from "#core/app/session.ts";
import { Button } from "../../kit/Button.tsx";
import { Input } from "../../kit/Input.tsx";
import { SettingsGroup, SettingsRow } from "../../kit/Settings.tsx";
import { callCommand } from "../../shell/bridge.ts";
import { forgetUnsavedWork } from "../../shell/unsaved-work.ts";
import { appMessages } from "../../texts/app-messages.ts";
import { errorMessage } from "../../texts/error-messages.ts";

/**
 * The way out wipes the store of this machine: the teacher reads what goes, and types the phrase. The main process then
 * replaces this window, and the button stays busy until it does.
 */
export function SignOutGroup({
  summary,
  report,
}: {
  summary: StoreSummary | undefined;
  report: (failure: string | null) => void;
}) {
  const [typed, setTyped] = useState("");
  const [running, setRunning] = useState(false);

  async function signOut() {
    report(null);
    setRunning(true);
    const reply = await callCommand("signOut", { confirmation: typed });
    // The copies would come back in the next window if the browser's files could not be removed.
    if (reply.ok) return forgetUnsavedWork();
    setRunning(false);
    report(errorMessage(reply.code, reply));
  }

  return (
    <SettingsGroup title="Đăng xuất">
      <SettingsRow
        name="Đăng xuất và xoá kho trên máy này"
        description={
          summary &&
          appMessages.signOutConfirm({
            duAn: summary.projects,
            hienVat: summary.artifacts,
            goi: summary.packages,
            tep: summary.exportFiles,
          })
        }
        control={
          <Button variant="danger" size="sm" busy={running} aria-disabled={!isSignOutPhrase(typed)} onClick={signOut}>
            Đăng xuất và xoá
          </Button>
        }
      />
      <div className="lx-settings__phrase">
        <Input
          label="Chuỗi xác nhận"
          autoComplete="off"
          spellCheck={false}
          value={typed}
          onChange={({ target }) => setTyped(target.value)}
        />
      </div>
    </SettingsGroup>
  );
}
