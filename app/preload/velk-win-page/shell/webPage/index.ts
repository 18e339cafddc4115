// Shows a web page over the home window.
import { h } from 'vue';
import { conf } from '../conf';
import { eventBus } from '../eventBus';
import type { HeaderControl } from '../header/controls';
import { homeAppStore } from '../store';
import { mountAtEnd } from '../widgets/mount';
import { $toast } from '../widgets/toast';
import { WebPage } from './WebPage';
import WebPageOverlay from './WebPageOverlay.vue';

export { isWebAddress } from './WebPage';

export interface OpenPageOptions {
  /** 1 asks the client to show the page in a view of its own. This client cannot, so there the page is framed too. */
  type?: number;
  /** A pupil who is signed out gets the login overlay instead. */
  isCheckLogin?: boolean;
  loadUrl?: string;
  fullscreen?: boolean;
  /** The frame's width, as a CSS value. */
  width?: string;
  /** Makes the frame half as wide as the window, unless `width` is given. */
  screenType?: number | boolean;
  /** An empty list hides the header. */
  headerLayout?: readonly HeaderControl[];
  /** The id of the frame's element. */
  winName?: string;
  customClass?: string;
  afterLeave?: () => void;
}

async function openHostView(loadUrl: string): Promise<void> {
  try {
    (await import('./hostView')).openHostView(loadUrl);
  } catch (error) {
    console.warn('openHostView', error);
    $toast({ msg: '加载失败，请重试' });
  }
}

/** Returns nothing unless the page is framed. */
export function $openPage(options: OpenPageOptions): WebPage | undefined {
  const { isCheckLogin, loadUrl, screenType, afterLeave, fullscreen = true, headerLayout, winName } = options;
  if (isCheckLogin && !homeAppStore.getters.isLogin) return void eventBus.$emit('showLogin');
  if (options.type === 1 && conf.KCefClient.IdeBvSDK?.loadURLByCurrentBV) return void openHostView(loadUrl ?? '');
  const width = options.width || (screenType ? '50%' : '100%');
  const page = new WebPage(loadUrl ?? '', { afterLeave, detach: () => detach() });
  const detach = mountAtEnd(() =>
    h(WebPageOverlay, { page, width, fullscreen, headerLayout, winName, class: options.customClass }),
  );
  page.start();
  return page;
}
