import { isObject } from '@/utils/kinds';

/** What a page posts to an embed, as JSON text. */
export interface PluginRequest {
  method: string;
  parameters: Record<string, unknown>;
  /** The name under which the page wants the answer. */
  callback: string;
}

/** Throws for anything that is not a request. */
export function readRequest(data: unknown): PluginRequest {
  const request: unknown = JSON.parse(String(data));
  if (!isObject(request) || typeof request.method !== 'string') throw new Error('no request of a page');
  const { method, parameters, callback } = request;
  return {
    method,
    parameters: isObject(parameters) ? parameters : {},
    callback: typeof callback === 'string' ? callback : '',
  };
}

/** Sends the page an answer under a name that it has given. */
export type Answer = (callback: string, parameters: object) => void;

/** Pages treat any other positive result as a failure as well. */
export const DownloadResult = { DONE: 0, FAILED: 1, PAUSED: 200, DISK_FULL: 209 } as const;

export const DownloadKind = { FILE: 0, LESSON: 1, ROOMS: 2 } as const;

/** What a page sends with `startDownload`. A lesson has further fields of its own. */
export interface DownloadStart {
  type: unknown;
  id: string | number;
  url?: string;
  /** Where a single file goes. */
  path?: string;
  /** The digest of a single file. */
  md5?: string;
  onProgressCallback: string;
  onFinishedCallback: string;
  [more: string]: unknown;
}
