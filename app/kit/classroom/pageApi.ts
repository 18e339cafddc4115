// The page API, and the window's event bus on top of it. Modules of a classroom page take both from here.
import { onScopeDispose } from 'vue';
import type { ExtInfo } from '@/hybrid/sharedIPC/v2/bus';

export type PageApi = Required<NonNullable<typeof window.ZI2Dodeve>>;

/** Outside the client, listening does nothing, and every other call fails. */
const stub = { invokeEmitOn: { on: () => {} }, bvManager: {} } as unknown as PageApi;

export const isInFrame = window.top !== window;

/** The client gives frames no API. A frame of the page's own origin uses the page's; the browser refuses others. */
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

/** An event from a view reaches all pages of the window, even the sender. The window's own page reaches only itself. */
export function emitEvent(name: string, data?: unknown): void {
  bus?.emit?.(name, data);
}

/** Returns a function that stops listening. The bus cannot remove listeners, so it gets only one for each name. */
export function onEvent<Data = unknown>(name: string, handler: EventHandler<Data>): () => void {
  const all = handlers.get(name) ?? new Set();
  if (!handlers.has(name)) {
    bus?.on?.(name, (data, extInfo) => {
      for (const hear of [...all]) {
        try {
          hear(data as never, extInfo as ExtInfo);
        } catch (error) {
          // The error counts as uncaught, but the other handlers still get the event.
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
