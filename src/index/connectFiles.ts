import { connectSteps } from '@/business/setup/steps';
import { startLessonServices } from '@/hybrid/main/lessonServices';
import { serveHomePage } from '@/hybrid/main/v1/homePageServices';
import { ipcInit } from '@/hybrid/main/v1/ipcindex';

/** What pages can ask of the client, files and the lesson's data. */
export function connectFiles(): void {
  startLessonServices();
  connectSteps({ ipcInit, serveHomePage });
}
