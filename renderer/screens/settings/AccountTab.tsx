import { useState } from "react";
import type { StoreSummary } from "#core/app/session.ts";
import { Button } from "../../kit/Button.tsx";
import { SettingsFact, SettingsRow } from "../../kit/Settings.tsx";
import { callCommand } from "../../shell/bridge.ts";
import { useSession } from "../../shell/session.ts";
import { appMessages } from "../../texts/app-messages.ts";
import { appTexts } from "../../texts/app-texts.ts";
import { errorMessage } from "../../texts/error-messages.ts";
import { ProfileEditor } from "./ProfileEditor.tsx";
import { SignOutGroup } from "./SignOutGroup.tsx";

export function AccountTab({
  summary,
  report,
}: {
  summary: StoreSummary | undefined;
  report: (failure: string | null) => void;
}) {
  const session = useSession();
  const { accountName, accountEmail } = session;
  const [checking, setChecking] = useState(false);

  async function checkAgain() {
    report(null);
    setChecking(true);
    const reply = await callCommand("refreshServerState", {});
    setChecking(false);
    if (!reply.ok) report(errorMessage(reply.code, reply));
    else if (!reply.data.refreshed) report(appMessages.serverUnreachable);
  }

  return (
    <>
      <ProfileEditor session={session} />
      <div className="lx-st-box">
        {(accountName || accountEmail) && (
          <dl className="lx-st-facts">
            {accountName && <SettingsFact name="Họ tên">{accountName}</SettingsFact>}
            {accountEmail && <SettingsFact name="Email">{accountEmail}</SettingsFact>}
          </dl>
        )}
        {session.hasAccount ? (
          <SettingsRow
            control={
              <Button variant="secondary" size="sm" leftIcon="refresh" busy={checking} onClick={checkAgain}>
                Kiểm tra lại
              </Button>
            }
          />
        ) : (
          <SettingsRow description={appTexts.noAccount} />
        )}
      </div>
      <SignOutGroup summary={summary} report={report} />
    </>
  );
}
