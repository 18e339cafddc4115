// The legacy build also runs in browsers that are not the very newest.
import { getDocument, GlobalWorkerOptions } from 'pdfjs-dist/legacy/build/pdf.mjs';
import workerSrc from 'pdfjs-dist/legacy/build/pdf.worker.min.mjs?url';
import { fillNearView } from './fillNearView';

GlobalWorkerOptions.workerSrc = workerSrc;

/**
 * Files that some documents need: character maps for Chinese fonts that are not embedded, fonts for symbols, and
 * decoders for scanned pages.
 */
const aids = import.meta.glob<string>(
  '../../../../../../node_modules/pdfjs-dist/{cmaps/*GB*.bcmap,standard_fonts/Foxit{Symbol,Dingbats}.pfb,wasm/{jbig2,openjpeg}.wasm}',
  { query: '?url&no-inline', import: 'default', eager: true, exhaustive: true },
);

/** The library expects these files in one folder under their own names, but the build renames them. */
class BinaryDataFactory {
  async fetch({ filename }: { filename: string }): Promise<Uint8Array> {
    const [, url] = Object.entries(aids).find(([path]) => path.endsWith(`/${filename}`)) ?? [];
    const response = url ? await fetch(url) : undefined;
    if (!response?.ok) throw new Error(`${filename} is not at hand`);
    return response.bytes();
  }
}

/**
 * Lays out all pages in the box, in their order and as wide as the box. Resolves when the first page is drawn. The
 * box's parent must be the element that scrolls. The signal ends the work and frees the document.
 */
export async function drawPdf(url: string, box: HTMLElement, signal: AbortSignal): Promise<void> {
  const task = getDocument({ url, BinaryDataFactory });
  signal.addEventListener('abort', () => void task.destroy());
  const pdf = await task.promise;
  const { width, height } = (await pdf.getPage(1)).getViewport({ scale: 1 });
  const pages = Array.from({ length: pdf.numPages }, (): HTMLElement => document.createElement('div'));
  // In most documents all pages have the same size. A different size is known only when its page is drawn.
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
