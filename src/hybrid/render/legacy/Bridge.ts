// Offered to pages of the school; none of the client's own pages uses it.
import { write } from '../pageConsole';

type Callback = (result: unknown) => void;
type Params = { __callback__?: string; [name: string]: unknown };

const QCefClient = window.QCefClient!;
let lastCall = 0;

/** Makes named calls through `QCefClient`. Each call has its own channel for answers. */
export class Bridge {
  static on(name: string, callback: Callback): void {
    QCefClient.addEventListener(name, (event, result) => {
      write('Bridge', name, result);
      callback.call(event, result);
    });
  }

  static emit(name: string, params?: Params): void {
    if (params) write('Bridge', name, params);
    QCefClient.callMethod(name, JSON.stringify(params));
  }

  static execute(name: string, params: Params = {}, callback?: Callback): void {
    if (callback) Bridge.on((params.__callback__ ||= `JsOnQefClientCall_${++lastCall}`), callback);
    Bridge.emit(name, params);
  }

  onAction = (name: string, callback: Callback): void => Bridge.on(name, callback);

  emitAction = async (name: string, params?: Params): Promise<void> => Bridge.emit(name, params);

  /** Resolves with the first answer. */
  execAction = (name: string, params?: Params): Promise<unknown> =>
    new Promise((done) => Bridge.execute(name, params, done));
}

export default new Bridge();
