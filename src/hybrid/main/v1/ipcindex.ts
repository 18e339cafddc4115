import { logRefusal, mayCall } from '@/common/application/mayCall';
import { tellWholePage } from '@/common/application/windows/wholePage';
import { host, type HostWindow, type Sender } from '@/shell';
import type { Refusal } from '../../sharedIPC/contract';
import { methodsV1, type MethodNameV1, type MethodV1, unfilteredReplies } from '../../sharedIPC/v1/methods';
import { servePageObjects } from '../pageObject';
import { InjectToV1Main } from '../preDownload';
import { areGood } from '../serve';
import { AssignCallBackData } from './commonMethods';
import { handlers } from './handlers';
import { IPCEmitter } from './ipcEmitter';
import { CommonMethods } from './methodsEnums';
import type { FromId, HandlersV1, RequestEvent } from './types';

/** Opens the main side of the first generation. Call it once for each process: a second call doubles every handler. */
export function ipcInit(): void {
  host.messages.on(CommonMethods.DELEGATE_METHOD, dispatch);
  InjectToV1Main();
  servePageObjects();
  const all: HandlersV1 = handlers;
  const register = <Name extends MethodNameV1>(name: Name): void => IPCEmitter.on(name, all[name]);
  for (const name of Object.keys(all) as MethodNameV1[]) register(name);
}

/** The context of one request. Replies go to the frame that asks, and those of some names to its whole page. */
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
      const refusal = { errNo: 1, errMsg } satisfies Refusal;
      // The page's other frames have asked for nothing, and could take the refusal for their own answer.
      if (name) sender.reply(name, unfilteredReplies.has(name) ? refusal : AssignCallBackData(fromid, refusal));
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

/** A window's own page always acts for its window, even if it has changed the address by which it names itself. */
const callerId = ({ page, window, frame }: Sender, fromid: FromId): FromId =>
  frame.isTop && page === window.page ? window.id : fromid;

/** Pages choose this id themselves, so it must not name another page's window. */
function isOwnId(name: string, { window }: Sender, fromid: FromId): boolean {
  if (typeof fromid === 'string' || fromid === window.id) return true;
  logRefusal(`${name}: refused, not from window`, fromid);
  return false;
}

/** Reports a page that could not be loaded, in the place of the page itself. */
export function appLoadFail(window: HostWindow): void {
  const { page } = window;
  const frame = { id: '', document: '', url: page.url(), origin: 'null', isTop: true };
  const sender: Sender = {
    page,
    window,
    mayCall: true,
    frame,
    reply: (...message) => page.send(...message),
    onGone: (end) => page.once('destroyed', end),
  };
  IPCEmitter.emit('AppLoadFail', [requestEvent(sender, window.id, methodsV1.AppLoadFail), [window.id, [{}]]]);
}
