// Asks the system about its hardware, beside the main thread: some of these questions stand still until they are
// answered.
import { parentPort } from 'node:worker_threads';
import * as si from 'systeminformation';
import { ps } from 'systeminformation/common/windows';
import type { FacilityAnswer, FacilityQuestion } from './facility';

// Windows runs the commands behind a question in PowerShell, which takes long to start. The library would start four.
ps.size = 1;

const answer = (given: FacilityAnswer): void => {
  void si.powerShellRelease();
  parentPort?.postMessage(given);
};
const fail = (error: Error): void => answer({ error: error.message });

process.on('uncaughtException', (error: NodeJS.ErrnoException) => {
  // If a program cannot be started, the library still returns a record, which lacks that program's part.
  if (!error.syscall?.startsWith('spawn')) fail(error);
});
// The library looks at some of these errors only later. Without a listener, Node.js would print a warning for each.
process.on('rejectionHandled', () => {});

parentPort?.once('message', (question: FacilityQuestion) => {
  si[question]().then((value) => answer({ value }), fail);
});
