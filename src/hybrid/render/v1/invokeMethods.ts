import type { PageMessenger } from '../../sharedIPC/messenger';
import { DELEGATE_METHOD, methodsV1, type MethodV1 } from '../../sharedIPC/v1/methods';
import { write } from '../pageConsole';
import { fromid } from './callerId';

export type InvokeMethodBody = Record<string, (...args: unknown[]) => void>;

/** Makes the page's methods: one for each row of the contract that is not hidden. */
export function createInvokeMethodBody(client: PageMessenger): InvokeMethodBody {
  const send = (name: string, ...payload: [unknown?]): void =>
    client.send(DELEGATE_METHOD, [name, fromid(), ...payload]);
  // The log names the request without its arguments, since these may hold secrets.
  const logAndSend = (name: string, payload: unknown): void => {
    write('invokeMethod', name);
    send(name, payload);
  };
  const senderOf = (name: string, { first, list }: MethodV1): InvokeMethodBody[string] => {
    if (list) return (...args) => logAndSend(name, args);
    // `invokeMethodV2` passes its callback on, which may be the only argument.
    if (first) return (given) => logAndSend(name, typeof given === 'function' ? undefined : given);
    return () => send(name);
  };

  const body: InvokeMethodBody = {};
  for (const [name, row] of Object.entries<MethodV1>(methodsV1)) {
    if (!row.hidden) body[name] = senderOf(name, row);
  }
  // Nobody answers this request. It only shows, among a page's messages, what the page has asked for in vain.
  body.MethodNotFound = senderOf('MethodNotFound', { list: [] });
  body.SetTargetOrigin = (origin = `${location.origin}/`) => logAndSend('SetTargetOrigin', origin);
  return body;
}
