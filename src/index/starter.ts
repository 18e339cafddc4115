// Opens the client on Windows: the pupil's shortcut, links and the starter in the client's folder run this. Node.js is a
// console program there, and its window would stay open as long as the client. So this starts the code that its
// arguments name without a console, and ends at once.
import { spawn } from 'node:child_process';

spawn(process.execPath, process.argv.slice(2), { detached: true, stdio: 'ignore', windowsHide: true }).unref();
