import { useState } from "react";
import { isSignOutPhrase } from "#core/app/commands.ts";
import type { StoreSummary } from "#core/app/session.ts";
import { useRenewAssistant } from "../../assistant/store.ts";
import { Button } from "../../kit/Button.tsx";
import { Input } from "../../kit/Input.tsx";
import { SettingsGroup, SettingsRow } from "../../kit/Settings.tsx";
import { callCommand } from "../../shell/bridge.ts";
import { forgetUnsavedWork } from "../../shell/unsaved-work.ts";
import { appMessages } from "../../texts/app-messages.ts";
import { errorMessage } from "../../texts/error-messages.ts";

/** The way out wipes the store of this machine: the teacher reads what goes, and types the phrase. */
export function SignOutGroup({
  summary,
  report,
  onSignedOut,
}: {
  summary: StoreSummary | undefined;
  report: (failure: string | null) => void;
  onSignedOut: () => void;
}) {
  const renewAssistant = useRenewAssistant();
  const [typed, setTyped] = useState("");
  const [running, setRunning] = useState(false);

  async function signOut() {
    report(null);
    setRunning(true);
    const reply = await callCommand("signOut", { confirmation: typed });
    setRunning(false);
    if (!reply.ok) return report(errorMessage(reply.code, reply));
    forgetUnsavedWork();
    setTyped("");
    renewAssistant();
    onSignedOut();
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
