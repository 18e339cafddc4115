// The browser shows a PDF in a frame of its own making, and its viewer opens links in tabs, which a window does not have.
import { type Hosts, has, kindOf } from '../rights';

/** What the viewer gets when a link has been clicked. `disposition` is 1 unless the person wants a new tab or window. */
interface PdfLink {
  type: 'navigate';
  url: string;
  disposition: number;
}

/** Many links lack their scheme. As in other viewers, a name with two dots is a host, and any other one is relative. */
function wholeAddress(url: string): string {
  if (/^([a-z][a-z\d+.-]*:|#)/i.test(url) || !URL.canParse(url, location.href)) return url;
  return /^[^./]+\.[^./]+\.[^/]/.test(url) ? `http://${url}` : new URL(url, location.href).href;
}

const withoutHash = (url: string): string => url.split('#', 1)[0];

/** Has the links of a PDF do what other links do. Runs in the frame that draws the PDF, two levels below the PDF's own. */
export function openPdfLinks(hosts: Hosts): void {
  const open = window.open.bind(window);
  const take = (event: MessageEvent<PdfLink | null>): void => {
    if (!event.isTrusted || !(event.target instanceof HTMLEmbedElement) || event.data?.type !== 'navigate') return;
    const { disposition } = event.data;
    const url = wholeAddress(event.data.url);
    const isHere = disposition === 1;
    // The viewer itself turns to another page of the PDF.
    if (!/^(https?|mailto):/i.test(url) || (isHere && withoutHash(url) === withoutHash(location.href))) return;
    event.stopImmediatePropagation();
    const frame = window.parent.parent;
    const stays = frame === window.top || /^mailto:/i.test(url) || has(kindOf(url, hosts), 'fillWindow');
    if (isHere && stays) frame.location.href = url;
    else open(url);
  };
  addEventListener('message', take, true);
}
