// What the client lays into pages of the first generation. Values go into scripts as JSON alone.
import { hideLayer, showLayer } from '@/common/application/pageTools/eyeProtection';

/** The page's header moves the window, but not the header's buttons. */
export { dragStyle as movable, notMovable } from '@/business/BaseLaunchService/inPage';

const layer = { id: 'EyeproModeDom', styleId: 'exeStyle' };

/** Red, green and blue as the page sends them; whatever is no number counts as none of that colour. */
export const showEyeLayer = (colours: readonly unknown[]): string =>
  showLayer(layer, colours.map((colour) => Number(colour) || 0).join(','));

export const hideEyeLayer = hideLayer(layer);
