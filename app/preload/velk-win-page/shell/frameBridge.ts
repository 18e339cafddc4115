// Messages to and from the parent page, if the application runs in a frame. The parent must have the same origin.

type Options = Record<string, unknown>;

interface Message {
  action?: string;
  requestId?: string;
  data?: unknown;
}

/**
 * The JSON round trip leaves plain data, since postMessage throws on functions and on proxies such
 * as Vue's reactive objects. Functions and undefined fields are dropped: `{ a: 1, b: undefined }`
 * arrives as `{ a: 1 }`. Cyclic options throw.
 */
function post(action: string, options: Options = {}): string {
  const requestId = crypto.randomUUID().replaceAll('-', '_');
  parent.postMessage({ action, requestId, options: JSON.parse(JSON.stringify(options)) as Options }, location.origin);
  return requestId;
}

/**
 * Without a signal the listener stays for the life of the page.
 */
function hearParent(listener: (message: Message) => void, signal?: AbortSignal): void {
  const hear = ({ source, origin, data }: MessageEvent<Message | null>): void => {
    if (source === parent && origin === location.origin && data) listener(data);
  };
  window.addEventListener('message', hear, { signal });
}

const notice = (action: string) => (options?: Options) => void post(action, options);

/**
 * Has no time limit: if the parent never answers, the promise stays pending and its listener stays
 * registered.
 */
const request = (action: string) => (options?: Options) =>
  new Promise<unknown>((done) => {
    if (parent === window) return done({});
    const answered = new AbortController();
    const sent = post(action, options);
    // Listening after posting misses nothing, because messages are delivered in a later task.
    hearParent(({ requestId, data }) => {
      if (requestId !== sent) return;
      answered.abort();
      done(data);
    }, answered.signal);
  });

// @offered: all but `dialog`.
export const $client = {
  getUserinfo: request('getUserinfo'),
  getCommonParameters: request('getCommonParameters'),
  getCacheList: request('getCacheList'),
  dialog: request('dialog'),
  navigate: notice('navigate'),
  // The caller's width comes last and wins: `{ screenType: 1, width: '80%' }` keeps 80%.
  openPage: (options: Options = {}) =>
    void post('openPage', options.screenType ? { width: '50%', ...options } : options),
  toast: notice('toast'),
  kcefClient: notice('KCefClient'),
  commonPostMessage: (action: string, options?: Options) => void post(action, options),
  onClientMessage(action: string, handler: (message: Message) => void): void {
    hearParent((message) => message.action === action && handler(message));
  },
};
