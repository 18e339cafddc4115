// Asks the system about its hardware, beside the main thread: some of these questions stand still until they are answered.
import { parentPort } from 'node:worker_threads';
import si from 'systeminformation';
import type { FacilityAnswer, FacilityQuestion } from './facility';

const questions: Record<FacilityQuestion, () => Promise<unknown>> = {
  system: () => si.system(),
  cpuCurrentSpeed: () => si.cpuCurrentSpeed(),
  graphics: () => si.graphics(),
  networkInterfaces: () => si.networkInterfaces(),
  uuid: () => si.uuid(),
};

const answer = (given: FacilityAnswer): void => {
  si.powerShellRelease();
  parentPort?.postMessage(given);
};
const fail = (error: Error): void => answer({ error: error.message });

/** Windows has up to eight commands behind a question. PowerShell takes long to start, so one process runs them all. */
function openPowerShell(): void {
  try {
    si.powerShellStart();
  } catch {
    // The administrator can forbid it. The answer is an empty record then.
  }
}

process.on('uncaughtException', (error: NodeJS.ErrnoException) => {
  // The same, told later.
  if (!error.syscall?.startsWith('spawn')) fail(error);
});

parentPort?.once('message', (question: FacilityQuestion) => {
  if (process.platform === 'win32') openPowerShell();
  questions[question]().then((value) => answer({ value }), fail);
});
