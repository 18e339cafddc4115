import { spawn } from 'node:child_process';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { windowsName } from '../system/disk';
import { powerShell, systemProgram } from '../system/windows';

/**
 * Arguments are the title, and the message in Chinese and in English. The first of these programs that is installed
 * shows them. They take Chinese only with a locale for UTF-8. The last one often has no Chinese letters, needs a simple
 * locale, and breaks no lines by itself.
 */
const LINUX = `
[ "$(locale charmap)" = UTF-8 ] || export LC_ALL=C.UTF-8
command -v zenity >/dev/null && exec zenity --error --no-markup --title="$1" --text="$2"
command -v kdialog >/dev/null && exec kdialog --title "$1" --error "$2"
export LC_ALL=C.UTF-8
printf %s "$3" | fold -s -w 70 | xmessage -center -xrm '*international: true' -title "$1" -file -`;

const MACOS = `on run {title, message}
  display alert title message message as critical
end run`;

const WINDOWS = `Add-Type -AssemblyName System.Windows.Forms
[System.Windows.Forms.MessageBox]::Show($env:MESSAGE, $env:TITLE, 'OK', 'Error')`;

/**
 * On Windows a child process that is to outlive this one gets no console, but PowerShell needs one, and all other
 * children end with this process. So PowerShell gets a parent that needs no console and waits for it. On computers that
 * only run known programs, scripts cannot show a box. There, the message opens as a text.
 */
const STAYING_PARENT = `const [, editor, file, program, ...args] = process.argv;
const { spawnSync } = require('node:child_process');
if (spawnSync(program, args, { stdio: 'ignore', windowsHide: true }).status !== 0) {
  require('node:fs').writeFileSync(file, '\\uFEFF' + process.env.MESSAGE);
  spawnSync(editor, [file], { stdio: 'ignore' });
}`;

function command(title: string, message: string, english: string): [program: string, args: string[]] {
  if (process.platform === 'win32') {
    const [program, args] = powerShell(WINDOWS);
    const text = [systemProgram('notepad.exe'), join(tmpdir(), `${windowsName(title)}.txt`)];
    return [process.execPath, ['-e', STAYING_PARENT, '--', ...text, program, ...args]];
  }
  if (process.platform === 'darwin') return ['osascript', ['-e', MACOS, title, message]];
  return ['sh', ['-c', LINUX, 'sh', title, message, english]];
}

/**
 * Shows a message without the browser, with a program of the system. The message stays when this process has ended.
 * `english` says the same where nothing can show Chinese.
 */
export function showLastWords(title: string, message: string, english: string): void {
  // Errors quote damaged files, which a power cut can leave full of zeros. Arguments and variables cannot hold them.
  const [text, inEnglish] = [message, english].map((words) => words.replaceAll('\0', ''));
  const env = { ...process.env, TITLE: title, MESSAGE: text };
  const child = spawn(...command(title, text, inEnglish), { env, detached: true, stdio: 'ignore', windowsHide: true });
  child.on('error', () => {});
  child.unref();
}
