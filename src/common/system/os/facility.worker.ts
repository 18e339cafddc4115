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

parentPort?.once('message', (question: FacilityQuestion) => {
  questions[question]().then(
    (value) => parentPort?.postMessage({ value } satisfies FacilityAnswer),
    (error: Error) => parentPort?.postMessage({ error: error.message } satisfies FacilityAnswer),
  );
});
