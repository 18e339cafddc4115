import type { MethodNameV1 } from '../../sharedIPC/v1/methods';
import type { HandlerV1 } from './types';

type Handler<Name extends MethodNameV1> = HandlerV1<Name>;

/** The handlers of each method. */
export class IPCEmitter {
  private static readonly EmitterBody = new Map<string, Handler<never>[]>();

  static on<Name extends MethodNameV1>(method: Name, handler: Handler<Name>): void {
    this.EmitterBody.set(method, [...(this.EmitterBody.get(method) ?? []), handler]);
  }

  /** Starts all handlers at once. If one fails, now or later, the others go on, and the process logs the failure. */
  static emit<Name extends MethodNameV1>(method: Name, [event, args]: Parameters<Handler<Name>>): void {
    for (const handler of (this.EmitterBody.get(method) ?? []) as Handler<Name>[]) {
      void (async () => handler(event, args))();
    }
  }
}
