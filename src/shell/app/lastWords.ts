import { spawn } from 'node:child_process';
import { powerShell } from '../system/windows';

/** The title is the first argument, the message the second. The first program that is there shows them. */
const LINUX = `
command -v zenity >/dev/null && exec zenity --error --no-markup --title="$1" --text="$2"
command -v kdialog >/dev/null && exec kdialog --title "$1" --error "$2"
printf %s "$2" | fold -s -w 70 | xmessage -center -title "$1" -file -`;

const MACOS = `on run {title, message}
  display alert title message message as critical
end run`;

const WINDOWS = `Add-Type -AssemblyName System.Windows.Forms
[System.Windows.Forms.MessageBox]::Show($env:MESSAGE, $env:TITLE, 'OK', 'Error')`;

/**
 * PowerShell needs a console, which a program that outlives this process does not get, and everything else ends with it.
 * So it has a parent that stays and needs none.
 */
const STAYING_PARENT = `const [, program, ...args] = process.argv;
require('node:child_process').spawnSync(program, args, { stdio: 'ignore', windowsHide: true });`;

function command(title: string, message: string): [program: string, args: string[]] {
  if (process.platform === 'win32') {
    const [program, args] = powerShell(WINDOWS);
    return [process.execPath, ['-e', STAYING_PARENT, '--', program, ...args]];
  }
  if (process.platform === 'darwin') return ['osascript', ['-e', MACOS, title, message]];
  return ['sh', ['-c', LINUX, 'sh', title, message]];
}

/** Shows a message without a browser, by what the system has for it. It stays when this process has ended. */
export function showLastWords(title: string, message: string): void {
  const env = { ...process.env, TITLE: title, MESSAGE: message };
  const child = spawn(...command(title, message), { env, detached: true, stdio: 'ignore', windowsHide: true });
  child.on('error', () => {});
  child.unref();
}
