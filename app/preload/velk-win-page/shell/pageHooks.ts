// What a component can ask to be told. Call these in its setup; all of them end with it.
import { onActivated, onDeactivated, onScopeDispose } from 'vue';
import { onBus } from './eventBus';

export function onEvent(target: EventTarget, type: string, listener: (event: Event) => void): void {
  target.addEventListener(type, listener);
  onScopeDispose(() => target.removeEventListener(type, listener));
}

/**
 * The pupil is back at the component: the window is visible again, a web page over it has closed, or its kept page is
 * shown again. Not when it is first shown, and not while its page is kept out of sight.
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

/** Tells the state of the network at once, and then each change, also while the component's page is out of sight. */
export function onPageOffline(callback: (isOnline: boolean) => unknown): void {
  let told: boolean | undefined;
  const tell = (): void => void (told !== navigator.onLine && callback((told = navigator.onLine)));
  onEvent(window, 'online', tell);
  onEvent(window, 'offline', tell);
  tell();
}
