import { BrowserViewNameAlias as View } from '@/enum/container';
import { IpcChannelEventName } from '@/enum/ipc';
import { clockKey } from '../../clockKey';
import { write } from '../../pageConsole';
import type { ActionCallback, PluginAction, ViewApi } from './types';

interface Relayed {
  action: string;
  params?: object;
  /** Name of the event that answers. */
  __cb?: string;
  __containerId: number;
  /** Name of the asking view, if the address of its page has it. */
  __origin?: string;
}

/** Views with course-ware, which reaches the room in its own way. */
const courseware: readonly unknown[] = [View.COURSECONTAINER, View.SHULTCONTAINER, View.VELKIN, View.NOBOOK, View.GGB];

const ALIAS_CHECKS = 50;
const ALIAS_EVERY_MS = 100;

/** Carries actions of the page bridge to the room's page, and the answers back. */
export function hackH5PluginActionIfNotExist(api: ViewApi): void {
  const bus = api.invokeEmitOn;
  // The page API gets the view's name only when the page has loaded, but the address has it already.
  const query = new URLSearchParams(location.search);
  const name = query.get('__browserViewName__') ?? undefined;
  const parentName = query.get('__parentBVName__');
  write('HACK_H5Plugin', name, parentName);

  const askRoom: PluginAction = (action, params, callback) => {
    const __cb = `${action}_${clockKey()}`;
    // An action may have several answers.
    if (callback) bus.on(__cb, (result) => callback(result));
    const message: Relayed = { action, params, __cb, __containerId: api.__containerId__, __origin: name };
    bus.emit(IpcChannelEventName.FEH5PLUGIN, message, View.ROOM);
  };

  // A view's page is its own parent.
  if (parentName) {
    window.h5PluginAction = (action, params, callback) => {
      if (location.pathname.includes('vorn-plugin') || courseware.includes(name)) return;
      write('HACK_H5Plugin SEND_2_PARENT : ', action);
      askRoom(action, params, callback);
    };
  }
  bus.on(IpcChannelEventName.FEH5PLUGIN, (message) => carryOut(api, message as Relayed));
  const callH5PluginAction: PluginAction = (action, params, callback) => {
    write('HACK_H5Plugin_SEND_2_ROOM:', action, params);
    if (name !== View.ROOM) askRoom(action, params, callback);
  };
  Object.assign(api.invokeMethod, { callH5PluginAction });
  aliasNativeCallback(0);
}

function carryOut(api: ViewApi, { action, params, __cb, __containerId, __origin }: Relayed): void {
  write('HACK_H5Plugin_GET_EVENT:', action, params, ', from =', __origin);
  const answer: ActionCallback = (result) => {
    write('HACK_H5Plugin_CB_EVENT : ', action);
    // Only to the asking view: another view may have chosen the same event name at the same moment.
    if (__cb) api.invokeEmitOn.emit(__cb, result, __origin ? { targetName: __origin } : { targetId: __containerId });
  };
  try {
    window.h5PluginAction!(action, { ...params, containerId: __containerId }, answer);
  } catch (error) {
    write('__hookHybridSDK： window.h5PluginAction 执行错误 =>', (error as Error).message);
  }
}

/** Makes both names call the page's listener, even if the page defines it late. */
function aliasNativeCallback(checks: number): void {
  const { CALLBACK_NATIVE, NATIVE_CALLBACK } = window;
  if (CALLBACK_NATIVE) write('CALLBACK_NATIVE ready');
  if (NATIVE_CALLBACK) write('NATIVE_CALLBACK ready', checks);
  if (CALLBACK_NATIVE ?? NATIVE_CALLBACK) {
    window.CALLBACK_NATIVE = CALLBACK_NATIVE ?? NATIVE_CALLBACK;
  } else if (checks + 1 < ALIAS_CHECKS) {
    setTimeout(() => aliasNativeCallback(checks + 1), ALIAS_EVERY_MS);
  } else {
    window.CALLBACK_NATIVE = (payload) => {
      write('HACK_H5Plugin CALLBACK_NATIVE : ', payload);
      window.NATIVE_CALLBACK?.(payload);
    };
  }
}
