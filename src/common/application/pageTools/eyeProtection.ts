import type { HostPage } from '@/shell';
import { print } from '@/utils/print';

const DEFAULT_COLOUR = '202,239,209';
const DEFAULT_SECONDS = 2;

/** As for a view that is made while the eyes are protected. */
const AT_ONCE_SECONDS = 0.1;

/** Pages that have the overlay on: what ends the care for their next documents. */
const covered = new Map<number, () => void>();

/** Colour and time become part of a script: only numbers do. */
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

/** Names of the layer and of the style that goes with it: each of the two ways to protect the eyes has its own. */
interface Layer {
  id: string;
  styleId: string;
}

/** A script that fades the layer in. Red, green and blue become part of it: give numbers only. */
export const showLayer = ({ id, styleId }: Layer, colour: string, seconds = DEFAULT_SECONDS): string => `(() => {
  const present = document.getElementById('${id}');
  const layer = present ?? document.createElement('div');
  layer.className = 'EyeproModeDom EyeproModeShow';
  if (present) return;
  const style = document.createElement('style');
  style.id = '${styleId}';
  style.textContent = ${JSON.stringify(style(colour, seconds))};
  document.head.append(style);
  layer.id = '${id}';
  document.body.prepend(layer);
})()`;

/** It stays in the page, out of sight. */
export const hideLayer = ({ id }: Layer): string => `(() => {
  const layer = document.getElementById('${id}');
  if (layer) layer.className = 'EyeproModeDom EyeproModeShow EyeproModehide';
})()`;

const ofRooms: Layer = { id: 'eyeProtection', styleId: 'injectStyle' };

/** Lays a faint colour over the page, through which it can be used as before; `time` is that of the fade-in in seconds. */
export async function openMode(page: HostPage, colour?: string, time?: number): Promise<void> {
  if (covered.has(page.id)) return;
  // A page that cannot run it now counts as covered all the same.
  const cover = (seconds: number): Promise<unknown> =>
    page.run(showLayer(ofRooms, colourOf(colour), seconds), { userGesture: true }).catch(() => {});
  // The layer goes with the document when the page is loaded anew.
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
