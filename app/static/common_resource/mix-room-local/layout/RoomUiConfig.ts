/*
 * Turns the lesson's view tree into CSS for the areas of the room. Each getter of `RoomUiConfig`
 * reads the current tree through `getItemConfig`, which lays the styles of the matching nodes over
 * a hidden default. `styleOf` leaves out what a node does not set, so the value below it shows
 * through.
 */
import { ViewId } from '@kit/classroom/enums';
import { CommonData } from '../lesson/CommonData';
import type { ViewNode } from '../lesson/defaults';
import { matches } from '../lesson/viewTree';

export type AreaStyle = Record<string, string>;

const hidden = { 'border-radius': '0px', width: '0px', height: '0px', top: '0px', left: '0px', display: 'none' };

const percent = (share: number): string => `${100 * share}%`;

function styleOf({ corner, x, y, width, height, layoutType, background }: ViewNode): AreaStyle {
  // With layout type 0 a width of 0.75 becomes `75%`; with any other type a width of 300 becomes
  // `300px`. `x` and `y` are shares in both cases.
  const length = (value: number): string => (layoutType === 0 ? percent(value) : `${value}px`);
  const style: AreaStyle = { display: 'block' };
  if (corner !== undefined) style['border-radius'] = typeof corner === 'string' ? corner : `${corner}px`;
  // Zero is skipped like a missing value, so the `0px` of `hidden` or an earlier node's value
  // stays.
  if (x) style.left = percent(x);
  if (y) style.top = percent(y);
  if (width !== undefined) style.width = length(width);
  if (height !== undefined) style.height = length(height);
  if (background) style[background.type === 'color' ? 'background-color' : 'background-image'] = background.value;
  return style;
}

/** Returns the place and look of an area. An area that is not in the tree is hidden. */
export function getItemConfig(viewId: number, root: ViewNode = CommonData.getUiConfig().room): AreaStyle {
  const nodes = viewId === ViewId.room ? [root] : matches(viewId, root);
  // Later nodes win. A single match is enough to replace `display: none` with `block`.
  return nodes.reduce<AreaStyle>((style, node) => ({ ...style, ...styleOf(node) }), { ...hidden });
}

const area = (viewId: number) => (): AreaStyle => getItemConfig(viewId);

export const RoomUiConfig = {
  getRoomUi: area(ViewId.room),
  getMainUi: area(ViewId.main),
  getHeaderUi: area(ViewId.header),
  getCenterUi: area(ViewId.center),
  getCourseUi: area(ViewId.course),
  getSideUi: area(ViewId.side),
  getTeacherAvatarUi: area(ViewId.teacherAvatar),
  getChatContentUi: area(ViewId.chatContent),
  getChatInputUi: area(ViewId.chatInput),
};
