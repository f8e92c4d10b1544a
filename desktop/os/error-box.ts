/** Tells of a failure when there is no window of ours to tell it in. */
import { run, runAppleScript, runPowerShell } from "./run.ts";

const ALERT = `
on run argv
  tell me to activate
  display alert (item 1 of argv) message (item 2 of argv) as critical
end run`;

const MESSAGE_BOX = `[void] [Windows.Forms.MessageBox]::Show($owner, $data.text, $data.title, 'OK', 'Error')`;

async function showBox(title: string, text: string) {
  if (process.platform === "darwin") return runAppleScript(ALERT, [title, text]);
  if (process.platform === "win32") return runPowerShell(MESSAGE_BOX, { title, text });
  return run("zenity", ["--error", "--no-markup", "--width=420", `--title=${title}`, `--text=${text}`]).catch(() =>
    run("kdialog", [`--title=${title}`, `--error=${text}`]),
  );
}

/** Settles when the user has closed the box. The console gets the text too: not every system can show a box. */
export async function showErrorBox(title: string, text: string) {
  console.error(`${title}\n${text}`);
  await showBox(title, text).catch(() => {});
}
