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
