// Everything that the client needs from outside: clock, transport, requests and stores. Tests pass their own.
import { request } from '@/common/network/request/request';
import { type BaseRegedit, baseRegedit } from '@/common/system/os/regedit';
import { localData, type LocalData } from '@/data/localData';
import { isMac } from '@/utils/platform';
import { NsockConnect } from './base-connnect/NsockConnect';
import type { Transport, TransportListeners } from './base-connnect/transport';
import { WebSocketConnect } from './base-connnect/WebSocketConnect';
import { SocketType } from './declare';
import type { Service } from './service';
import { type Clock, systemClock } from './timers';

/**
 * The signal is not optional, so each caller has to provide a way to abort.
 */
export interface Post {
  body: string;
  headers?: Record<string, string>;
  signal: AbortSignal;
}

export interface Surroundings {
  clock: Clock;
  transport(type: SocketType, service: Service, listeners: TransportListeners): Transport;
  /** Returns the parsed JSON of the reply. */
  post: (url: string, post: Post) => Promise<unknown>;
  store: Pick<LocalData, 'set' | 'soon'>;
  /**
   * Undefined on a Mac, so code that uses it must allow for its absence.
   */
  registry?: Pick<BaseRegedit, 'getRegeditValue' | 'setRegeditValue'>;
}

export const realSurroundings: Surroundings = {
  clock: systemClock,
  // Each transport gets just the part of the service it needs: `sign` for `NsockConnect`, `urls`
  // for `WebSocketConnect`. Any type other than NSOCK leads to the latter.
  transport: (type, { sign, urls }, listeners) =>
    type === SocketType.NSOCK ? new NsockConnect(sign, listeners) : new WebSocketConnect(urls, listeners),
  // The promise rejects if the request fails or the reply is not JSON, so callers must handle
  // both.
  post: async (url, post) => (await request(url, { method: 'POST', ...post })).json(),
  store: localData,
  registry: isMac ? undefined : baseRegedit,
};
