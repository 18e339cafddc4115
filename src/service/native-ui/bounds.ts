// Where toasts and dialogs lie in a window's content area.
import { type DialogRequest, MODAL_TYPE, type ToastRequest } from '@/enum/clientUI';
import type { Rect } from '@/shell';

type Area = readonly [width: number, height: number];

const MARGIN_SIZE = 20;
const TOAST_SIZE = { height: 60, perLetter: 20, padding: 88 };
const LOADING_SIZE = { width: 80, height: 106 };
const MODAL_SIZE = { width: 355, height: 200, picture: 40 };

const middle = (whole: number, part: number): number => Math.round(whole / 2) - Math.round(part / 2);

/** Returns where a side with the length `part` begins. */
function placed(position: unknown, whole: number, part: number): number {
  if (position && typeof position !== 'string') throw new TypeError('a position is a text such as "50%"');
  const percent = Number(((position || '') as string).replace(/\D/g, ''));
  return percent === 50 ? middle(whole, part) : Math.round((whole * percent) / 100);
}

export function toastBounds({ msg, loading, position }: ToastRequest, [areaWidth, areaHeight]: Area): Rect {
  if (!loading && (msg === undefined || msg === null)) throw new Error('a toast without anything to show');
  const wanted = loading
    ? LOADING_SIZE
    : { width: String(msg).length * TOAST_SIZE.perLetter + TOAST_SIZE.padding, height: TOAST_SIZE.height };
  const width = Math.min(wanted.width, areaWidth - MARGIN_SIZE) + 2 * MARGIN_SIZE;
  const height = Math.min(wanted.height, areaHeight - MARGIN_SIZE) + MARGIN_SIZE;
  const { top, left } = { top: '50%', left: '50%', ...position };
  return { x: placed(left, areaWidth, width), y: placed(top, areaHeight, height) - MARGIN_SIZE, width, height };
}

export function dialogBounds({ mask, type }: DialogRequest, [areaWidth, areaHeight]: Area): Rect {
  if (mask) return { x: 0, y: 0, width: areaWidth, height: areaHeight };
  const width = Math.min(MODAL_SIZE.width, areaWidth - MARGIN_SIZE) + 2 * MARGIN_SIZE;
  const height = Math.min(MODAL_SIZE.height, areaHeight - MARGIN_SIZE) + 2 * MARGIN_SIZE;
  const picture = type === MODAL_TYPE.ImgDialog ? MODAL_SIZE.picture : 0;
  return { x: middle(areaWidth, width), y: middle(areaHeight, height), width, height: height + picture };
}
