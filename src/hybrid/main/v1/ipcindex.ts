import { tellWholePage } from '@/common/application/windows/wholePage';
import { host, type HostWindow, type Sender } from '@/shell';
import { IpcLog } from '@/logger';
import type { Refusal } from '../../sharedIPC/contract';
import { methodsV1, type MethodNameV1, type MethodV1, unfilteredReplies } from '../../sharedIPC/v1/methods';
import { areGood, mayCall } from '../mayCall';
import { servePageObjects } from '../pageObject';
import { InjectToV1Main } from '../preDownload';
import { AssignCallBackData } from './commonMethods';
import { handlers } from './handlers';
import { IPCEmitter } from './ipcEmitter';
import { CommonMethods } from './methodsEnums';
import type { FromId, HandlersV1, RequestEvent } from './types';

/** Opens the main side of the first-generation page API. Once for each process: a second time doubles every handler. */
export function ipcInit(): void {
  host.messages.on(CommonMethods.DELEGATE_METHOD, dispatch);
  InjectToV1Main();
  servePageObjects();
  const all: HandlersV1 = handlers;
  const register = <Name extends MethodNameV1>(name: Name): void => IPCEmitter.on(name, all[name]);
  for (const name of Object.keys(all) as MethodNameV1[]) register(name);
}

/** The context of one request. Answers go to the frame that asks, or to its whole page where their name says so. */
function requestEvent(sender: Sender, fromid: FromId, { reply = {} }: MethodV1): RequestEvent {
  const answer = (name: string, payload: unknown): void => {
    if (unfilteredReplies.has(name)) tellWholePage(sender.page, name, payload);
    else sender.reply(name, AssignCallBackData(fromid, payload));
  };
  return {
    sender,
    reply: answer,
    refuse(errMsg) {
      const [name] = Object.keys(reply);
      if (name) answer(name, { errNo: 1, errMsg } satisfies Refusal);
    },
  };
}

function dispatch(sender: Sender, message: unknown): void {
  const [name, fromid, payload] = message as [MethodNameV1, FromId, unknown];
  if (!Object.hasOwn(methodsV1, name)) return;
  const method: MethodV1 = methodsV1[name];
  const event = requestEvent(sender, fromid, method);
  if (!mayCall(name, sender, method) || !isOwnId(name, sender, fromid)) {
    event.refuse('refused');
    return;
  }
  const { first, list } = method;
  const isGood = first ? areGood(name, [payload], [first]) : areGood(name, payload as unknown[], list ?? []);
  if (isGood) IPCEmitter.emit(name, [event, [callerId(sender, fromid), payload as never]]);
}

/** A window's own page speaks for its window, also when it has changed the address with which it signs. */
const callerId = ({ page, window, frame }: Sender, fromid: FromId): FromId =>
  frame.isTop && page === window.page ? window.id : fromid;

/** The id is the page's own word: it must not name another page's window. */
function isOwnId(name: string, { window }: Sender, fromid: FromId): boolean {
  if (typeof fromid === 'string' || fromid === window.id) return true;
  IpcLog.warn(`${name}: refused, not from window ${fromid}`);
  return false;
}

/** Speaks for a page that could not be loaded, and therefore has nothing to speak with. */
export function appLoadFail(window: HostWindow): void {
  const { page } = window;
  const frame = { id: '', document: '', url: page.url(), origin: 'null', isTop: true };
  const sender: Sender = {
    page,
    window,
    frame,
    reply: (...message) => page.send(...message),
    onGone: (end) => page.once('destroyed', end),
  };
  IPCEmitter.emit('AppLoadFail', [requestEvent(sender, window.id, methodsV1.AppLoadFail), [window.id, [{}]]]);
}
