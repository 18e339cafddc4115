// What every component of a class page may use: in its script by import, in its template through the plug-in.
import type { App } from 'vue';
import { isLocalHost } from '../classroom/environment';
import { handleHistory } from '../classroom/historyLock';
import { _kcef, installKcef } from '../classroom/kcef';
import { logProperties, write, writeError } from '../classroom/log';
import { isInFrame } from '../classroom/pageApi';
import { classBeforeDestroy } from '../classroom/teardown';
import { commonUIFacade, type DialogOptions, type ToastOptions } from './facade';
import { getDialogSkin } from './skins';

// Runs when this module is first imported, so before any app can install the plug-in below.
installKcef();

/**
 * In a frame, text is first wrapped as `msg`, because `isProxy` needs an object to sit in. It is
 * written last, so it overrides an `isProxy` from the caller.
 */
export function $toast(options: ToastOptions): void {
  if (!isInFrame) return commonUIFacade.toast(options);
  write('[this.$toast]  iframe 使用 toast 需要携带 isProxy');
  commonUIFacade.toast({ ...(typeof options === 'string' ? { msg: options } : options), isProxy: true });
}

/**
 * Callers must expect undefined, since in a frame nothing opens and only an error is logged.
 * Elsewhere the school's skin replaces a `skin` given in the options.
 */
export function $dialog(options: DialogOptions): ReturnType<typeof commonUIFacade.dialog> | undefined {
  if (!isInFrame) return commonUIFacade.dialog({ ...options, skin: getDialogSkin() });
  writeError('[this.$dialog]  iframe 中暂不支持这样使用');
  return undefined;
}

export const classroomPagePlugin = {
  install(app: App): void {
    // Values are copied at install, and a name listed here wins over the same name in
    // `logProperties`.
    Object.assign(app.config.globalProperties, logProperties, {
      $toast,
      $dialog,
      $kCef: _kcef,
      $classBeforeDestroy: classBeforeDestroy,
      $isLocal: isLocalHost,
      $handleHistory: handleHistory,
    });
  },
};
