import type { HostPage } from '@/shell';
import { print } from '@/utils/print';

const DEFAULT_COLOUR = '202,239,209';
const DEFAULT_SECONDS = 2;

/** A page that is loaded again gets the layer almost without a fade-in. */
const AT_ONCE_SECONDS = 0.1;

/** The pages that have the layer, by their ids. The function stops adding the layer to the page's next documents. */
const covered = new Map<number, () => void>();

/** The colour becomes part of a script, so only numbers are let through. */
function colourOf(text: string | undefined): string {
  const numbers = (text || DEFAULT_COLOUR).split(',').map((part) => (part.trim() ? Number(part) : NaN));
  const isColour = numbers.length === 3 && numbers.every((number) => number >= 0 && number <= 255);
  return isColour ? numbers.join(',') : DEFAULT_COLOUR;
}

const secondsOf = (time: number | undefined): number => {
  const seconds = Number(time);
  return Number.isFinite(seconds) && seconds > 0 ? seconds : DEFAULT_SECONDS;
};

const style = (colour: string, seconds: number): string => `
.EyeproModeDom { position: fixed; top: 0; left: 0; width: 100%; height: 100%; background: rgb(${colour});
  pointer-events: none; z-index: 99999; opacity: 0; }
.EyeproModeShow { animation: EyeproModeShow ${seconds}s linear 1 forwards; }
.EyeproModehide { animation: EyeproModehide 2s linear 1 forwards; }
@keyframes EyeproModeShow { from { opacity: 0; } to { opacity: 0.3; } }
@keyframes EyeproModehide { from { opacity: 0.3; } to { opacity: 0; } }`;

/** The ids of the layer and its style in the page. Each of the two ways to protect the eyes has its own. */
interface Layer {
  id: string;
  styleId: string;
}

/** Returns a script that fades the layer in. The colour becomes part of the script, so it must be three numbers. */
export const showLayer = ({ id, styleId }: Layer, colour: string, seconds = DEFAULT_SECONDS): string => `(() => {
  const present = document.getElementById('${id}');
  const layer = present ?? document.createElement('div');
  layer.className = 'EyeproModeDom EyeproModeShow';
  if (present) return;
  const style = document.createElement('style');
  style.id = '${styleId}';
  style.textContent = ${JSON.stringify(style(colour, seconds))};
  document.head.append(style);
  // The page's content policy may forbid style elements, but never forbids this.
  if (!style.sheet) {
    const sheet = new CSSStyleSheet();
    sheet.replaceSync(style.textContent);
    document.adoptedStyleSheets = [...document.adoptedStyleSheets, sheet];
  }
  layer.id = '${id}';
  document.body.prepend(layer);
})()`;

/** Returns a script that fades the layer out. The invisible layer stays in the page. */
export const hideLayer = ({ id }: Layer): string => `(() => {
  const layer = document.getElementById('${id}');
  if (layer) layer.className = 'EyeproModeDom EyeproModeShow EyeproModehide';
})()`;

const ofRooms: Layer = { id: 'eyeProtection', styleId: 'injectStyle' };

/** Lays a faint colour over the page, which can be used as before. `time` is the length of the fade-in in seconds. */
export async function openMode(page: HostPage, colour?: string, time?: number): Promise<void> {
  if (covered.has(page.id)) return;
  // If the page cannot run the script now, its next document gets the layer.
  const cover = (seconds: number): Promise<unknown> =>
    page.run(showLayer(ofRooms, colourOf(colour), seconds), { userGesture: true }).catch(() => {});
  // A reload removes the layer with the old document.
  const stops = [
    page.on('dom-ready', () => void cover(AT_ONCE_SECONDS)),
    page.on('destroyed', () => covered.delete(page.id)),
  ];
  covered.set(page.id, () => stops.forEach((stop) => stop()));
  await cover(secondsOf(time));
}

export async function closeMode(page: HostPage): Promise<void> {
  const uncover = covered.get(page.id);
  if (!uncover) return;
  uncover();
  covered.delete(page.id);
  await page.run(hideLayer(ofRooms), { userGesture: true }).catch(({ message }: Error) => print('closeMode', message));
  print('close eye');
}
