// Listeners for components. Call them in a component's setup, and they end with the component.
import { onActivated, onDeactivated, onScopeDispose } from 'vue';
import { onBus } from './eventBus';

export function onEvent(target: EventTarget, type: string, listener: (event: Event) => void): void {
  target.addEventListener(type, listener);
  onScopeDispose(() => target.removeEventListener(type, listener));
}

/**
 * Calls back when the pupil returns to the component: the window is visible again, a web page over it has closed, or
 * its kept page is shown again. Does not call when the component is first shown, nor while its page is hidden.
 */
export function onPageActive(callback: (visibilityState: DocumentVisibilityState) => unknown): void {
  let isShown = true;
  const tell = (): void => void (isShown && callback(document.visibilityState));
  onEvent(document, 'visibilitychange', () => document.visibilityState === 'visible' && tell());
  onBus('closeIframe', tell);
  onDeactivated(() => (isShown = false));
  onActivated(() => {
    if (isShown) return;
    isShown = true;
    tell();
  });
}

/** Reports the state of the network at once and after each change, even while the component's page is hidden. */
export function onPageOffline(callback: (isOnline: boolean) => unknown): void {
  let told: boolean | undefined;
  const tell = (): void => void (told !== navigator.onLine && callback((told = navigator.onLine)));
  onEvent(window, 'online', tell);
  onEvent(window, 'offline', tell);
  tell();
}
