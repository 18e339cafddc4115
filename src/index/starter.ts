// Opens the client on Windows: the pupil's shortcut, links and the starter in the client's folder run this. Node.js is a
// console program there, and its window would stay open as long as the client. So this starts the client without a
// console, and ends at once. The first argument is the client's entry, relative to this file: with two full paths, the
// command for links could become too long for some programs.
import { spawn } from 'node:child_process';
import { resolve } from 'node:path';

const [, , entry, ...args] = process.argv;
// What Node.js reports when its memory is full must not contain the environment, in which there may be passwords.
const command = ['--report-exclude-env', resolve(import.meta.dirname, entry), ...args];
spawn(process.execPath, command, { detached: true, stdio: 'ignore', windowsHide: true }).unref();
