// A web page in the window's own view. Loaded only in clients that have such a view.
import { h } from 'vue';
import { conf } from '../conf';
import { eventBus } from '../eventBus';
import { mountAtEnd } from '../widgets/mount';
import HostViewOverlay from './HostViewOverlay.vue';
import { isWebAddress } from './WebPage';

export function openHostView(loadUrl: string): void {
  const view = conf.KCefClient.IdeBvSDK!;
  if (!isWebAddress(loadUrl)) return eventBus.$emit('closeIframe');
  view.loadURLByCurrentBV!(loadUrl);

  const remove = mountAtEnd(() => h(HostViewOverlay, { onBack: back }));
  eventBus.$on('finishCloseBV', close);

  // The client closes its view first, and then reports that as "finishCloseBV".
  function back(): void {
    if (view.triggerCurrentBVClose) view.triggerCurrentBVClose();
    else close();
  }

  function close(): void {
    eventBus.$off('finishCloseBV', close);
    eventBus.$emit('closeIframe');
    remove();
  }
}
