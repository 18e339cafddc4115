// Dialog and toast of an overlay view. They report to the page that opened the view, and that page closes it.
import { remove } from 'lodash-es';
import { h, withDirectives } from 'vue';
import { showMarkup } from '../../markup';
import { vModal } from '../../modal';
import { CommonUIEvent, CommonUIType } from '../../overlays/names';
import { CrossPageEvent } from '../events';
import { pageLog } from '../log';
import { emitEvent, pageApi } from '../pageApi';
import DialogBox from './DialogBox.vue';
import { mountNotice } from './mount';
import { pressButton, showRoomToast } from './room';
import { type ButtonName, type DialogRequest, DialogType, type Notice, type ToastRequest } from './types';

const openDialogs: { componentName: string; dialog: Notice }[] = [];

export function openCommonUIDialog(request: DialogRequest): Notice {
  const { componentName = '' } = request;
  const isImage = request.type === DialogType.ImgDialog;
  const report = { componentName, type: CommonUIType.Dialog };

  function closeInPage(event: CommonUIEvent): void {
    dialog.close();
    emitEvent(event, report);
    // The opener may keep the view, which is now empty. The page's root must know, or the view would cover the class.
    emitEvent(CrossPageEvent.commonUIClose, { name: pageApi.__browserViewName__, componentName });
  }

  function onPress(name: ButtonName): void {
    const event = name === 'confirmBtn' ? CommonUIEvent.onConfirmClick : CommonUIEvent.onCloseClick;
    const actsInPage = isImage && (request.isInCommonuiBv || name === 'rightCloseBtn');
    if (actsInPage) pressButton(request[name], () => closeInPage(event));
    else emitEvent(event, isImage ? undefined : report);
  }

  const dialog = mountNotice(document.body, () =>
    withDirectives(h(DialogBox, { request, isImage, showMessage: showMarkup, onPress }), [[vModal]]),
  );
  openDialogs.push({ componentName, dialog });
  return dialog;
}

/** Closes all dialogs, or those of one name. Returns that name if one had it, "" if not, undefined if none was open. */
export function closeCommonUIDialogs(componentName?: string): string | undefined {
  if (openDialogs.length === 0) return undefined;
  const closed = remove(openDialogs, (open) => !componentName || open.componentName === componentName);
  for (const { dialog } of closed) dialog.close();
  return closed.length > 0 ? componentName : '';
}

export function showCommonUIToast(request: string | ToastRequest): Notice {
  pageLog.info('toast展示', request);
  const componentName = (typeof request === 'object' && request.componentName) || '';
  return showRoomToast(request, () =>
    emitEvent(CommonUIEvent.onCloseClick, { componentName, type: CommonUIType.Toast }),
  );
}
