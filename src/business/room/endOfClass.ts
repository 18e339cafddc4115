import { apmTool } from '@/common/monitor';
import { doubleCloud } from '@/common/network/cloudRules/store';
import { memoryData } from '@/data/memoryData';
import { MemoryKey } from '@/enum/storeKeys';
import globalEventHub, { IAppGlobalEventEnum } from '@/lifecycle/AppEvent';
import { loggerHelper } from '@/service/logUpload';
import { EV2AppInit } from './baseRoomController/EV2AppInit';
import { letSleep } from './baseRoomController/presence';
import { presentClass } from './presentClass';

/** Ends what belongs to a class as a whole. What belongs to a single window or lecture ends with that. */
export function endWithClass(): void {
  globalEventHub.on(IAppGlobalEventEnum.APP_CLASS_OVER, () => {
    if (!presentClass.isNextReady) void doubleCloud.removeCourseRules();
    apmTool._SyncCommonArgs({ lessonid: '', courseid: '' }, { roomType: '' });
    // Otherwise the next class would count as left by its page, even if the pupil closes its window.
    memoryData.set(MemoryKey.isExitClassRoom, 0);
    // If another class follows at once, the display stays awake for it, and its logs will include those of this one.
    if (presentClass.isNextReady || EV2AppInit.isClassSwitching) return;
    letSleep();
    void loggerHelper._action();
  });
}
