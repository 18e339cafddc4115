import { connectSteps } from '@/business/setup/steps';
import { startLessonServices } from '@/hybrid/main/lessonServices';
import { serveHomePage } from '@/hybrid/main/v1/homePageServices';

/** Files and the lesson's data for pages. */
export function connectFiles(): void {
  startLessonServices();
  connectSteps({ serveHomePage });
}
