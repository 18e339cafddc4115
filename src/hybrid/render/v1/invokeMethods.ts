import type { PageMessenger } from '../../sharedIPC/messenger';
import { methodsV1, type MethodV1, type Payload } from '../../sharedIPC/v1/methods';
import { CommonMethods, KCefClientInvokeMethod } from '../../sharedIPC/v1/names';
import { fromid } from './callerId';

export type InvokeMethodBody = Record<string, (...args: unknown[]) => void>;

/** A sender for each method that pages may ask for, under its name. */
export function createInvokeMethodBody(client: PageMessenger): InvokeMethodBody {
  const send = (name: string, ...payload: [unknown?]): void =>
    client.send(CommonMethods.DELEGATE_METHOD, [name, fromid(), ...payload]);
  const senders: Record<Payload, (name: string) => InvokeMethodBody[string]> = {
    none: (name) => () => send(name),
    first: (name) => (first) => send(name, first),
    list:
      (name) =>
      (...args) =>
        send(name, args),
  };

  const body: InvokeMethodBody = {};
  for (const [name, { payload, hidden }] of Object.entries<MethodV1>(methodsV1)) {
    if (!hidden) body[name] = senders[payload](name);
  }
  // Nobody answers it; what a page asked for in vain can be seen among its messages.
  const { MethodNotFound, SetTargetOrigin } = KCefClientInvokeMethod;
  body[MethodNotFound] = senders.list(MethodNotFound);
  body[SetTargetOrigin] = (origin = `${location.origin}/`) => send(SetTargetOrigin, origin);
  return body;
}
