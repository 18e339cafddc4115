export type Params = Record<string, unknown>;

export interface Callback {
  (answer: never, ...more: never[]): void;
  /** Called after each answer. Without it, the callback is removed after the first. */
  remove?: (key: string) => void;
}

/** A call without parameters may pass its callback in their place. */
export type Given = Params | Callback | undefined;

export type Transport = (action: string, params?: Given, callback?: Callback) => void;

/** What a native host answers. */
export interface Reply extends Params {
  callbackKey?: string;
  __callbackKey__?: string;
  code?: number | string;
  errcode?: number | string;
  data?: Params;
}

export interface ActionPromise extends Promise<Params> {
  _action_name: string;
  _action_params: Params;
  _action_callback: Callback;
  _action_callback_key: string | undefined;
}

export interface RequestRecord extends Params {
  type?: string;
  url?: string;
  params?: unknown;
  headers?: Record<string, string>;
  baseUrl?: string;
}

/** The page's HTTP client. */
export type HttpClient = (config: Params) => Promise<{ status: number; data: unknown }>;

/** Either `url`, or `module`, `page` and `params`; further fields go to the host. */
export interface Route extends Params {
  url?: string;
  module?: string;
  page?: string;
  /** The query with its "?", or "". */
  params?: string;
  origin?: string;
  pathPrefix?: string;
  /** The older build's name for `pathPrefix`. */
  prefix?: string;
}

export interface PageEvent {
  action_type: string;
  data?: unknown;
}

export interface BridgeRecord {
  callbackPool: Record<string, Callback>;
  ack_no: number;
  invoke(action: string, param?: Given, callback?: Callback): string | undefined;
  callback(reply: Reply): void;
  param(message: Params): string;
}

interface NativeBridge {
  postMessage(text: string): void;
}

/** What the SDK keeps on the window, where the native host and a second copy of the SDK find it. */
export interface SharedWindow extends Params {
  __jsBridge?: Partial<BridgeRecord>;
  hybrid_sdk_framekey?: string;
  __nativeProxyRequests__?: Record<string, Params>;
  KRVJSBridge?: NativeBridge;
  webkit?: { messageHandlers?: { KRVJSBridge?: NativeBridge } };
  krvNativeProxyNetwork?: { getUniqueID(): unknown; updateRequest(id: unknown, record: Params): void };
  getOpenWindowClassName?: () => Params | undefined;
  callbackList?: Record<string, Callback[] | 0>;
  extroActionTypePool?: string[];
  NATIVE_CALLBACK?: ((event: PageEvent) => void) & { writable?: boolean };
}
