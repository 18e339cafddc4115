import type { School } from '@school/server';
import type { MethodNameV1, methodsV1, ReplyNameV1 } from '@/hybrid/sharedIPC/v1/methods';
import type { Client } from '@test/support/client';

export interface Surroundings {
  client: Client;
  school: School;
  /** The numbers of the calling page and of its window. */
  page: number;
  window: number;
}

export interface Case {
  /** Distinguishes several cases of the same method. */
  name?: string;
  args?: unknown[];
  /** For calls that close or change the window. */
  inOwnWindow?: boolean;
  /** For calls that end the client. */
  inOwnClient?: boolean;
  /** Prepares what the call needs. */
  given?(around: Surroundings): unknown;
  /** Name and payload of the only reply. Its `fromid` is the page's window, unless the payload says otherwise. */
  hears?: [name: ReplyNameV1, payload: unknown];
  /** Part of a line in the client's log. */
  logs?: string | RegExp;
  isLeftOut?: boolean;
  /** Checks any other effect, and may wait for it. */
  shows?(around: Surroundings): unknown;
}

export type Cases = Partial<Record<MethodNameV1, Case[]>>;

/** Methods that pages have. The others are for developers. */
type CallableV1 = {
  [Name in MethodNameV1]: (typeof methodsV1)[Name] extends { hidden: true } ? never : Name;
}[MethodNameV1];
export type AllCases = Cases & Record<CallableV1, Case[]>;
