import { connectSteps } from '@/business/setup/steps';
import { sessionHandle } from '@/host/sessionHandle';
import { serveHomeStorage } from '@/hybrid/main/homeStorage';
import { notThereYet } from '@/hybrid/main/notThereYet';
import globalEventHub, { IAppGlobalEventEnum as Event } from '@/lifecycle/AppEvent';

/** What the home window and its pupil need from the start on. */
export function connectHome(): void {
  serveHomeStorage();
  connectSteps({
    async checkUpgrade() {
      notThereYet('upgrade check');
      return undefined;
    },
  });
  // Before the first page loads.
  globalEventHub.on(Event.APP_READY, () => void sessionHandle.restoreLogin());
}
