import type { PageMessenger } from '../../sharedIPC/messenger';
import { methodsV1, type MethodV1, type Payload } from '../../sharedIPC/v1/methods';
import { CommonMethods, KCefClientInvokeMethod } from '../../sharedIPC/v1/names';
import { write } from '../pageConsole';
import { fromid } from './callerId';

export type InvokeMethodBody = Record<string, (...args: unknown[]) => void>;

/** A sender for each method that pages may ask for, under its name. */
export function createInvokeMethodBody(client: PageMessenger): InvokeMethodBody {
  const send = (name: string, ...payload: [unknown?]): void =>
    client.send(CommonMethods.DELEGATE_METHOD, [name, fromid(), ...payload]);
  // The log of the pages tells what they asked for, without the arguments: these may hold secrets.
  const logAndSend = (name: string, payload: unknown): void => {
    write('invokeMethod', name);
    send(name, payload);
  };
  const senderOf = (name: string, payload: Payload): InvokeMethodBody[string] => {
    if (payload === 'none') return () => send(name);
    if (payload === 'list') return (...args) => logAndSend(name, args);
    // `invokeMethodV2` hands its callback on, which may be all that it was given.
    return (first) => logAndSend(name, typeof first === 'function' ? undefined : first);
  };

  const body: InvokeMethodBody = {};
  for (const [name, { payload, hidden }] of Object.entries<MethodV1>(methodsV1)) {
    if (!hidden) body[name] = senderOf(name, payload);
  }
  // Nobody answers it; what a page asked for in vain can be seen among its messages.
  const { MethodNotFound, SetTargetOrigin } = KCefClientInvokeMethod;
  body[MethodNotFound] = senderOf(MethodNotFound, 'list');
  body[SetTargetOrigin] = (origin = `${location.origin}/`) => logAndSend(SetTargetOrigin, origin);
  return body;
}
