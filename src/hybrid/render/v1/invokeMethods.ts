import type { PageMessenger } from '../../sharedIPC/messenger';
import { DELEGATE_METHOD, methodsV1, type MethodV1 } from '../../sharedIPC/v1/methods';
import { write } from '../pageConsole';
import { fromid } from './callerId';

export type InvokeMethodBody = Record<string, (...args: unknown[]) => void>;

/** A sender for each method that pages may ask for, under its name. */
export function createInvokeMethodBody(client: PageMessenger): InvokeMethodBody {
  const send = (name: string, ...payload: [unknown?]): void =>
    client.send(DELEGATE_METHOD, [name, fromid(), ...payload]);
  // The log of the pages tells what they asked for, without the arguments: these may hold secrets.
  const logAndSend = (name: string, payload: unknown): void => {
    write('invokeMethod', name);
    send(name, payload);
  };
  const senderOf = (name: string, { first, list }: MethodV1): InvokeMethodBody[string] => {
    if (list) return (...args) => logAndSend(name, args);
    // `invokeMethodV2` hands its callback on, which may be all that it was given.
    if (first) return (given) => logAndSend(name, typeof given === 'function' ? undefined : given);
    return () => send(name);
  };

  const body: InvokeMethodBody = {};
  for (const [name, row] of Object.entries<MethodV1>(methodsV1)) {
    if (!row.hidden) body[name] = senderOf(name, row);
  }
  // Nobody answers it; what a page asked for in vain can be seen among its messages.
  body.MethodNotFound = senderOf('MethodNotFound', { list: [] });
  body.SetTargetOrigin = (origin = `${location.origin}/`) => logAndSend('SetTargetOrigin', origin);
  return body;
}
