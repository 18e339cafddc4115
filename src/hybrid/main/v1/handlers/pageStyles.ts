// What the client lays into pages of the first generation. Values go into scripts as JSON alone.

/** The page's header moves the window, but not the header's buttons. */
export { dragStyle as movable, notMovable } from '@/business/BaseLaunchService/inPage';

const eyeStyle = (colour: string): string => `
.EyeproModeDom { position: fixed; top: 0; left: 0; width: 100%; height: 100%; background: rgb(${colour});
  pointer-events: none; z-index: 99999; opacity: 0; }
.EyeproModeShow { animation: EyeproModeShow 2s linear 1 forwards; }
.EyeproModehide { animation: EyeproModehide 2s linear 1 forwards; }
@keyframes EyeproModeShow { from { opacity: 0; } to { opacity: 0.3; } }
@keyframes EyeproModehide { from { opacity: 0.3; } to { opacity: 0; } }`;

/** Red, green and blue as the page sends them; whatever is no number counts as none of that colour. */
export const showEyeLayer = (colours: readonly unknown[]): string => `(() => {
  const present = document.getElementById('EyeproModeDom');
  const layer = present ?? document.createElement('div');
  layer.className = 'EyeproModeDom EyeproModeShow';
  if (present) return;
  const style = document.createElement('style');
  style.id = 'exeStyle';
  style.textContent = ${JSON.stringify(eyeStyle(colours.map((colour) => Number(colour) || 0).join(',')))};
  document.head.append(style);
  layer.id = 'EyeproModeDom';
  document.body.prepend(layer);
})()`;

export const hideEyeLayer = `(() => {
  const layer = document.getElementById('EyeproModeDom');
  if (layer) layer.className = 'EyeproModeDom EyeproModeShow EyeproModehide';
})()`;
