import type { School } from '@school/server';
import type { MethodNameV1 } from '@/hybrid/sharedIPC/v1/methods';
import type { ReplyNameV1 } from '@/hybrid/sharedIPC/v1/methods';
import type { Client } from '@test/support/client';

export interface Surroundings {
  client: Client;
  school: School;
  /** The calling page, and its window. */
  page: number;
  window: number;
}

export interface Case {
  /** Tells several cases of one method apart. */
  name?: string;
  args?: unknown[];
  /** For calls that close or change the window. */
  inOwnWindow?: boolean;
  /** For calls that end the client. */
  inOwnClient?: boolean;
  /** What must be there before the call. */
  given?(around: Surroundings): unknown;
  /** Name and payload of the one reply. Its `fromid` is the page's window unless the payload names another one. */
  hears?: [name: ReplyNameV1, payload: unknown];
  /** A line of the client's log, in part. */
  logs?: string | RegExp;
  isLeftOut?: boolean;
  /** Any other effect; may wait for it. */
  shows?(around: Surroundings): unknown;
}

export type Cases = Partial<Record<MethodNameV1, Case[]>>;
