// The build with stand-ins for what only the very newest browsers have.
import { getDocument, GlobalWorkerOptions } from 'pdfjs-dist/legacy/build/pdf.mjs';
import workerSrc from 'pdfjs-dist/legacy/build/pdf.worker.min.mjs?url';
import { fillNearView } from './fillNearView';

GlobalWorkerOptions.workerSrc = workerSrc;

/** What a document may need besides itself: tables for Chinese in fonts that it does not bring, signs, decoders of scans. */
const aids = import.meta.glob<string>(
  '../../../../../../node_modules/pdfjs-dist/{cmaps/*GB*.bcmap,standard_fonts/Foxit{Symbol,Dingbats}.pfb,wasm/{jbig2,openjpeg}.wasm}',
  { query: '?url&no-inline', import: 'default', eager: true, exhaustive: true },
);

/** The library would look for them in a folder, but built files are named after their content. */
class BinaryDataFactory {
  async fetch({ filename }: { filename: string }): Promise<Uint8Array> {
    const [, url] = Object.entries(aids).find(([path]) => path.endsWith(`/${filename}`)) ?? [];
    const response = url ? await fetch(url) : undefined;
    if (!response?.ok) throw new Error(`${filename} is not at hand`);
    return response.bytes();
  }
}

/**
 * Lays out all pages in the box, as wide as it is and in their order, and answers when the first one is drawn. The box
 * lies in the element that scrolls. The signal ends the work and frees the document.
 */
export async function drawPdf(url: string, box: HTMLElement, signal: AbortSignal): Promise<void> {
  const task = getDocument({ url, BinaryDataFactory });
  signal.addEventListener('abort', () => void task.destroy());
  const pdf = await task.promise;
  const { width, height } = (await pdf.getPage(1)).getViewport({ scale: 1 });
  const pages = Array.from({ length: pdf.numPages }, (): HTMLElement => document.createElement('div'));
  // Most documents have one size for all pages. Another one is known only when the page is drawn.
  for (const page of pages) page.style.aspectRatio = String(width / height);
  box.append(...pages);

  async function draw(place: HTMLElement, stop?: AbortSignal): Promise<void> {
    const page = await pdf.getPage(pages.indexOf(place) + 1);
    const { width, height } = page.getViewport({ scale: 1 });
    place.style.aspectRatio = String(width / height);
    const viewport = page.getViewport({ scale: (place.clientWidth * devicePixelRatio) / width });
    const canvas = Object.assign(document.createElement('canvas'), { width: viewport.width, height: viewport.height });
    const rendering = page.render({ canvas, viewport });
    stop?.addEventListener('abort', () => rendering.cancel());
    await rendering.promise;
    page.cleanup();
    place.replaceChildren(canvas);
  }

  await draw(pages[0]);
  fillNearView(pages, box.parentElement, draw, signal);
}
