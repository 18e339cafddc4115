import { PlayerDialog } from '../dialog';

interface Actions {
  unanswered: () => number;
  /** The pupil goes on with the test. */
  stay: () => void;
  leave: () => void;
  submit: () => void;
  hide: () => void;
}

const KEPT = '不用担心，作答情况会被保留哦～';

/** The dialogs are placed in the test's element, so they are hidden and removed with it. */
export function examDialogs(container: Element, { unanswered, stay, leave, submit, hide }: Actions) {
  const exit = new PlayerDialog({
    container,
    type: 2,
    mainContent: () => (unanswered() > 0 ? '确定要直接退出吗？' : '所有题目均已答完，仍要退出吗？'),
    subContent: KEPT,
    closeCallback: stay,
    onBtn: [
      { text: '取消', fn: stay },
      { text: '确认', fn: leave },
    ],
  });
  const confirm: PlayerDialog = new PlayerDialog({
    container,
    type: 1,
    mainContent: () =>
      unanswered() > 0 ? `还有${unanswered()}道题未作答，确认提交试卷吗？` : '确认要提交整个试卷吗？',
    subContent: KEPT,
    onBtn: [
      { text: '取消', fn: () => confirm.hide() },
      { text: '确定', fn: submit },
    ],
  });
  const lost: PlayerDialog = new PlayerDialog({
    container,
    type: 1,
    mainContent: '网络状态不佳，提交失败',
    closeCallback: hide,
    onBtn: [
      { text: '退出测试', fn: hide },
      {
        text: '重新提交',
        fn: () => {
          lost.hide();
          submit();
        },
      },
    ],
  });
  return { exit, confirm, lost };
}
