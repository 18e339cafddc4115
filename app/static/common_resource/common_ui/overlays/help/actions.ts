// What a pupil can do when the class is stuck. These functions send events, and the class's own pages do the work.
import { ClassroomBusKey, CrossPageEvent } from '@kit/classroom/events';
import { pageLog, taggedLog, writeError } from '@kit/classroom/log';
import type { DialogSkin } from '@kit/classroom/notices/types';
import { emitEvent, pageApi } from '@kit/classroom/pageApi';
import { classroomBus } from '@kit/classroom/sync';
import { ActionName, isResidentName } from '@kit/overlays/names';

export const log = taggedLog('[common-ui] [HelpCenter] ');

export function refresh(): void {
  log.info('卡顿/黑屏 刷新');
  classroomBus.$emit(ClassroomBusKey.MYVIDEO_REFRESH);
  classroomBus.$emit(ClassroomBusKey.KEJIAN_REFRESH);
  emitEvent(ActionName.toast, { msg: '刷新中' });
}

const isKept = (view: string): boolean =>
  ['courseContainer', 'room'].includes(view) || isResidentName(view) || view.includes('helpCenter');

export async function forceEnd(): Promise<void> {
  log.info('互动题强制结束');
  try {
    emitEvent(CrossPageEvent.destroyAllCommonInteractBv);
    classroomBus.$emit(ClassroomBusKey.SetCocoStatus, 0);
    emitEvent(CrossPageEvent.destroyCocosBv);
    emitEvent(CrossPageEvent.closeVideoMeet);
    emitEvent(CrossPageEvent.closeLecturer);
    emitEvent(CrossPageEvent.closeEnergyShow);
    emitEvent(CrossPageEvent.closeClassTest);
    classroomBus.$emit(ClassroomBusKey.InteractTriggerClose);
    classroomBus.$emit(ClassroomBusKey.CLOSE_CLASS_TEST);
    const { data: views } = await pageApi.bvManager.getBrowserViews();
    for (const [id, name] of views ?? []) {
      if (isKept(name)) continue;
      pageLog.info(`[forceClose]: 强制结束bvId:${id}, bvName:${name}`);
      await pageApi.bvManager.destroyBrowserView({ id });
    }
  } catch (error) {
    writeError(error);
  }
  emitEvent(ActionName.toast, { msg: '已尝试结束' });
}

export function explainAntivirus(skin: DialogSkin): void {
  emitEvent(ActionName.dialog, {
    title: '如何关闭杀毒软件',
    msg: '第一步：电脑桌面任务栏底部，找到杀毒软件图标\n第二步：鼠标右击图标，选择退出',
    skin,
    confirmBtn: { text: '我知道了' },
  });
}
