import { connectSteps } from '@/business/setup/steps';
import { systemHelper } from '@/common/system/helper';
import { systemInfoV2 } from '@/common/system/info';
import globalEventHub, { IAppGlobalEventEnum as Event } from '@/lifecycle/AppEvent';
import { time } from '@/service/time';

/** What the start asks about the machine. */
export function connectSystem(): void {
  connectSteps({
    startTimeCheck: () => void time._bootstrap(),
    readSystemInformation: async () => void (await systemInfoV2.init()),
    checkNetWork: () => systemHelper.checkNetWork(),
  });
  // The host knows the displays only once it has shown a page.
  globalEventHub.on(Event.APP_INDEXED_LAUNCHED, systemInfoV2.getScreenInfo);
}
