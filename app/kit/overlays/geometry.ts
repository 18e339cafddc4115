// Where overlays lie in the window.
import { write } from '../classroom/log';
import { pageApi } from '../classroom/pageApi';
import type { Bounding } from './types';

const DEFAULT_TEXT_WIDTH = 200;

/** The whole content of the window, as it is now. */
export async function defaultSize(): Promise<Bounding> {
  const size = (await pageApi.invokeMethod.getContentSize())?.data;
  write('[cef-common]: getContentSize', size);
  return { x: 0, y: 0, width: size?.[0] || 1920, height: size?.[1] || 1040 };
}

export async function UIDefaultBounding() {
  const all = await defaultSize();
  return {
    ...{ Dialog: all, HelpCenter: all, Toast: all, ResultFeedback: all, CameraUpload: all },
    ...{ SinglePraise: all, Knockblackboard: all, BigSkill: all },
    EnergyShow: { x: 0, y: Math.round(all.height * 0.24), width: 230, height: 300 },
  };
}

/** Converts fractions of the window to pixels. @offered */
export async function HotWordBounding({
  x,
  y,
  width,
  height,
}: Pick<Bounding, 'x' | 'y'> & Partial<Bounding>): Promise<Bounding> {
  const all = await defaultSize();
  return {
    x: Math.round(all.width * x),
    y: Math.round(all.height * y),
    width: Math.round(all.width * (width || 0.211)),
    height: Math.round(all.height * (height || 0.209)),
  };
}

/**
 * Returns the place of the course-ware, or undefined in a page without it. Measured each time, as the window may have
 * changed. @offered
 */
export function getCoursewareBounding(): Bounding | undefined {
  const block = document.getElementById('courseware-block')?.getBoundingClientRect();
  if (!block) return undefined;
  const [x, y] = [Math.floor(block.left + scrollX), Math.floor(block.top + scrollY)];
  return { x, y, width: Math.ceil(block.width), height: Math.ceil(block.height) };
}

/** @offered */
export function getTextWidth(text: string, font: string): number {
  const context = document.createElement('canvas').getContext('2d');
  if (!context) return DEFAULT_TEXT_WIDTH;
  context.font = font;
  return context.measureText(text).width;
}
