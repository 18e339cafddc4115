// Calls to the host, and the bookkeeping that ties each reply to its call.
import { inFrontOf, nativeBridge, shared, split, type Surroundings, tell } from './surroundings';
import { chooseTransport, randomId } from './transports';
import type { ActionPromise, BridgeRecord, Callback, Given, Params, Reply } from './types';

/** The host may answer this action with the action's name instead of the callback key. */
const WINDOW_CONFIG = 'core_windowConfig';

/** Returns whether a reply reports success, and the part of it that callers get. */
export function judge(reply: Reply): { isGood: boolean; result: Params } {
  const has = (code: number): boolean => Number(reply.code) === code || Number(reply.errcode) === code;
  if (!has(200) && !has(404)) return { isGood: true, result: reply };
  const result = reply.data ? { ...reply.data, __callbackKey__: reply.__callbackKey__ } : reply;
  return { isGood: has(200) && reply.data?.callResult !== false, result };
}

export type Calls = ReturnType<typeof createCalls>;

export function createCalls(here: Surroundings) {
  const { isOlder, debug } = here;
  shared.hybrid_sdk_framekey = `${Date.now()}${randomId()}`;
  const iframeHybrid = chooseTransport(here);

  /**
   * Sends a call without the native bridge. The host then returns bare data, which is wrapped in the reply that callers
   * expect. It may answer even if the caller gave no callback.
   */
  function fallBack(action: string, params?: Params, callback?: Callback): void {
    const asReply = inFrontOf(callback, (data: unknown) => tell(callback, { code: 200, data }));
    iframeHybrid(action, params, asReply);
  }

  function invoke(action: string, ...given: [Given?, Callback?]): string | undefined {
    const [params, callback] = split(given[0], given[1]);
    const param = isOlder ? params : (params ?? {});
    debug('======调用action params===');
    debug('_action:', action, '_callback:', callback, 'ack_no:', record.ack_no);
    const callbackKey = callback && `cbk_${record.ack_no++}`;
    if (callbackKey) record.callbackPool[callbackKey] = callback;
    if (callback && action === WINDOW_CONFIG) record.callbackPool[WINDOW_CONFIG] = callback;
    const native = nativeBridge();
    if (native) native.postMessage(record.param({ action, param, callbackKey }));
    else (isOlder ? iframeHybrid : fallBack)(action, param, callback);
    debug('======调用action params end===');
    return isOlder ? undefined : callbackKey;
  }

  function answer(reply: Reply): void {
    const key = reply.callbackKey ?? '';
    if (!Object.hasOwn(record.callbackPool, key)) return console.error('没有找到callbackKey');
    const callback = record.callbackPool[key];
    if (isOlder) return tell(callback, reply);
    reply.__callbackKey__ = key;
    delete reply.callbackKey;
    if (reply.errcode) {
      reply.code = reply.errcode;
      delete reply.errcode;
    }
    tell(callback, reply);
    if (callback.remove) callback.remove(key);
    else delete record.callbackPool[key];
  }

  const present = (isOlder ? undefined : shared.__jsBridge) ?? { callbackPool: {}, ack_no: 1 };
  const operations = { invoke, callback: answer, param: (message: Params) => JSON.stringify(message) };
  const record = (shared.__jsBridge = Object.assign(present, operations) as BridgeRecord);
  shared.__nativeProxyRequests__ ??= {};

  function postMessageHybrid(action: string, ...given: [Given?, Callback?]): string | undefined {
    const [params, callback] = split(given[0], given[1]);
    if (here.isOldAndroid) return void fallBack(action, params, callback);
    if (callback) shared[action] = callback;
    // The host answers through the record on the window. An older copy of the SDK that was loaded later replaces it.
    return (shared.__jsBridge as BridgeRecord).invoke(action, params, callback);
  }

  function hostAction(action: string, given?: Params, callback: Callback = () => {}): ActionPromise {
    let key: string | undefined;
    const params = isOlder ? given : (given ?? {});
    const promise = new Promise<Params>((resolve, reject) => {
      const handler = (reply?: Reply): void => {
        debug('!!!!!!action返回数据: ', reply);
        const { isGood, result } = judge(reply ?? {});
        debug('justifyResponseStatus', result, 'justifyResponseStatus end');
        (isGood ? resolve : reject)(result);
        tell(callback, result);
      };
      key = postMessageHybrid(action, params, inFrontOf(callback, handler));
    });
    return Object.assign(promise, {
      _action_name: action,
      _action_params: params ?? {},
      _action_callback: callback,
      _action_callback_key: key,
    });
  }

  function bridge(call: { action: string; params?: Given; callback?: Callback }): Promise<unknown> {
    debug('!!!!!!你调用了:', call);
    const [params, callback] = split(call.params, call.callback);
    if (call.action.startsWith('core_')) return hostAction(call.action, params, callback);
    return new Promise((resolve) => {
      const handler = (value: unknown): void => {
        resolve(value);
        tell(callback, value);
      };
      iframeHybrid(call.action, params, inFrontOf(callback, handler));
    });
  }

  function removeCallback(key: string): void {
    if (Reflect.deleteProperty(shared, key)) delete record.callbackPool[key];
  }

  return { bridge, hostAction, postMessageHybrid, iframeHybrid, removeCallback };
}
