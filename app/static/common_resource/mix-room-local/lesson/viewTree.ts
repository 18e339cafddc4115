import { ViewId } from '@kit/classroom/enums';
import { defaultLessonRecord, type ViewNode } from './defaults';

/** Searches depth first, but not below a match. */
export function matches(viewId: number, { children }: ViewNode): ViewNode[] {
  const nodes = Array.isArray(children) ? children.filter(Boolean) : [];
  return nodes.flatMap((node) => (node.viewId === viewId ? [node] : matches(viewId, node)));
}

/** Without these areas there would be no picture, or no way out of the room. */
const needed = [ViewId.header, ViewId.main, ViewId.center, ViewId.course];

/** Returns the lesson's tree, or the whole default tree if an area is missing, as the areas' places belong together. */
export function completeTree(room: ViewNode | undefined): ViewNode {
  const isComplete = room && needed.every((viewId) => matches(viewId, room).length > 0);
  return isComplete ? room : defaultLessonRecord.uiConfig.room;
}
