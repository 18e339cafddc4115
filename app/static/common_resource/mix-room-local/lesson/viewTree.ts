import { ViewId } from '@kit/classroom/enums';
import { defaultLessonRecord, type ViewNode } from './defaults';

/** Depth first; what lies below a match is not searched. */
export function matches(viewId: number, { children }: ViewNode): ViewNode[] {
  const nodes = Array.isArray(children) ? children.filter(Boolean) : [];
  return nodes.flatMap((node) => (node.viewId === viewId ? [node] : matches(viewId, node)));
}

/** Without them there is no picture, or no way out of the room. */
const needed = [ViewId.header, ViewId.main, ViewId.center, ViewId.course];

/** The lesson's view tree, or the usual one where that lacks a needed area: their places depend on one another. */
export function completeTree(room: ViewNode | undefined): ViewNode {
  const isComplete = room && needed.every((viewId) => matches(viewId, room).length > 0);
  return isComplete ? room : defaultLessonRecord.uiConfig.room;
}
