// The page API, and the window's event bus on top of it. Modules of a classroom page take both from here.
import { onScopeDispose } from 'vue';
import type { ExtInfo } from '@/hybrid/sharedIPC/v2/bus';

export type PageApi = Required<NonNullable<typeof window.ZI2Dodeve>>;

/** Outside the client a page may still listen. Whatever else it calls fails at the call. */
const stub = { invokeEmitOn: { on: () => {} }, bvManager: {} } as unknown as PageApi;

export const isInFrame = window.top !== window;

/** The client gives frames no API. One of its page's own origin shares the page's; the browser refuses all others. */
function apiOfTop(): typeof window.ZI2Dodeve {
  try {
    return window.top?.ZI2Dodeve;
  } catch {
    return undefined;
  }
}

/** Overlay views have no `CommonData`; the offline room has neither that nor bus, views or native dialogs. */
export const pageApi = (window.ZI2Dodeve ??= apiOfTop() ?? stub) as PageApi;

const bus: Partial<PageApi['invokeEmitOn']> | undefined = pageApi.invokeEmitOn;

export type EventHandler<Data> = (data: Data, extInfo: ExtInfo) => void;

const handlers = new Map<string, Set<EventHandler<never>>>();

/** From a view it reaches every page of the window, the sender too; from the window's own page, that page alone. */
export function emitEvent(name: string, data?: unknown): void {
  bus?.emit?.(name, data);
}

/** Answers what ends the listening. The bus itself has no such thing, so it gets one listener for each name. */
export function onEvent<Data = unknown>(name: string, handler: EventHandler<Data>): () => void {
  const all = handlers.get(name) ?? new Set();
  if (!handlers.has(name)) {
    bus?.on?.(name, (data, extInfo) => {
      for (const hear of [...all]) {
        try {
          hear(data as never, extInfo as ExtInfo);
        } catch (error) {
          // It is the page's uncaught error, but keeps the event from none of the others.
          reportError(error);
        }
      }
    });
    handlers.set(name, all);
  }
  const own: EventHandler<Data> = (data, extInfo) => handler(data, extInfo);
  all.add(own);
  return () => void all.delete(own);
}

/** Listens as long as the calling component lives. */
export const useEvent = <Data = unknown>(name: string, handler: EventHandler<Data>): void =>
  onScopeDispose(onEvent(name, handler));
