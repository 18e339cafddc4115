// The build with stand-ins for what only the very newest browsers have.
import { getDocument, GlobalWorkerOptions } from 'pdfjs-dist/legacy/build/pdf.mjs';
import workerSrc from 'pdfjs-dist/legacy/build/pdf.worker.min.mjs?url';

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

/** Adds every page to the box, as wide as it is and in their order. The signal ends the work and frees the document. */
export async function drawPdf(url: string, box: HTMLElement, signal: AbortSignal): Promise<void> {
  const task = getDocument({ url, BinaryDataFactory });
  signal.addEventListener('abort', () => void task.destroy());
  const pdf = await task.promise;
  const width = box.clientWidth * devicePixelRatio;
  for (let number = 1; number <= pdf.numPages; number++) {
    const page = await pdf.getPage(number);
    const viewport = page.getViewport({ scale: width / page.getViewport({ scale: 1 }).width });
    const canvas = Object.assign(document.createElement('canvas'), { width, height: viewport.height });
    await page.render({ canvas, viewport }).promise;
    page.cleanup();
    box.append(canvas);
  }
}
