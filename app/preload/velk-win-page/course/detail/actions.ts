// Opens the addresses that the service has given to a course's actions.
import { parseQuery, type RouteLocationRaw, useRouter } from 'vue-router';
import { listOf } from '@/enum/answers';
import { enterClassroom } from '../../shell/enterClassroom';
import { $vd } from '../../shell/monitoring/tracking';
import { $openPage, isWebAddress } from '../../shell/webPage';
import { $toast } from '../../shell/widgets/toast';
import { answerToPress } from '../answers';
import {
  type Action,
  cardsOf,
  courseDetailOf,
  type HeaderAction,
  leadsToRoom,
  type Link,
  type LogInfo,
  roomActionsOf,
} from './records';
import { askForCourse, courseIdIn, useCourseDetailData } from './useCourseDetail';

/** `more` overrides the record's own fields. */
export function trackLogInfo(logInfo: LogInfo | null | undefined, more?: object): void {
  // A record without `nodeName`, or no record at all, tracks nothing. The name is taken out so
  // that it is not sent again among the attributes.
  const { nodeName, ...attributes } = logInfo ?? {};
  if (nodeName) $vd.track(nodeName, { ...attributes, ...more });
}

const toastOf = ({ toast }: Link): void => void (toast && $toast({ msg: toast }));

/**
 * Only the first question mark divides, and later ones stay in the query:
 * `room?courseId=7&from=a?b#top` gives the path `room` and the query `{ courseId: '7', from: 'a?b'
 * }`.
 */
function split(url: string) {
  const [path, ...search] = url.split('?');
  return { path, query: parseQuery(search.join('?').split('#')[0]) };
}

/**
 * A missing id becomes an empty string, which `handleGoPlayback` tests for.
 */
function idsIn(url: string): { courseId: string; lessonId: string } {
  const { courseId, lessonId } = split(url).query;
  return { courseId: String(courseId ?? ''), lessonId: String(lessonId ?? '') };
}

export const hasTimeList = (action: Action): boolean => leadsToRoom(action) && listOf(action.lmTimeList).length > 0;

/**
 * A single recording needs no list, since `handleClickAction` opens the first one directly.
 */
export const hasPlaybackList = (action: Action): boolean =>
  leadsToRoom(action) && listOf(action.lmPlaybackList).length > 1;

export function handleShowTimeListPopover({ title }: Action): void {
  $vd.track(String(title).includes('直播课') ? 'GUG_011' : 'GUG_012');
}

/**
 * Without an address the entry's toast is shown. An address that lacks either id opens nothing.
 */
export function handleGoPlayback(entry: Link): void {
  if (!entry.url) return toastOf(entry);
  const ids = idsIn(entry.url);
  if (ids.courseId && ids.lessonId) enterClassroom({ type: 1, ...ids, isIntegrateRoom: true, roomUrl: entry.url });
}

/** The address of the class or its play-back, or of the page to which the action leads. */
function addressOf(action: Action) {
  // The first recording goes before the button's own address. If it has no address, the button's
  // counts and the press is no play-back.
  const playback = leadsToRoom(action) ? listOf(action.lmPlaybackList).at(0)?.url : '';
  return { url: playback || action.lmBtn?.url, isPlayback: Boolean(playback) };
}

export function useActions() {
  const router = useRouter();
  const data = useCourseDetailData();

  async function go(location: RouteLocationRaw): Promise<void> {
    // A double click must not open the dialog twice, since it would have to be closed twice.
    if (router.resolve(location).fullPath !== router.currentRoute.value.fullPath) await router.push(location);
  }

  /** A lesson that waits may have begun since the page was loaded, so the school is asked first. */
  async function presentStateOf(action: Action): Promise<Action | undefined> {
    // The card is found by the identity of the pressed object, so an action that is no longer part
    // of the loaded data matches no card and is used as it is.
    const card = cardsOf(data.sectionList).find((one) => listOf(one.lmExpandList).includes(action));
    if (!card?.lessonId || !leadsToRoom(action) || addressOf(action).url) return action;
    const answer = await answerToPress(askForCourse(courseIdIn(router.currentRoute.value.query)));
    if (!answer) return undefined;
    const present = cardsOf(courseDetailOf(answer).sectionList).find(({ lessonId }) => lessonId === card.lessonId);
    // The answer consists of new objects, so the action is found again by its place among the
    // card's room actions: the second is replaced by the second of the present card. If the card
    // or the place is gone, the pressed action stays.
    return roomActionsOf(present ?? card).at(roomActionsOf(card).indexOf(action)) ?? action;
  }

  async function handleClickAction(pressed: Action): Promise<void> {
    const action = await presentStateOf(pressed);
    if (!action) return;
    const { url, isPlayback } = addressOf(action);
    if (!url) return toastOf(action.lmBtn ?? {});
    const { path, query } = split(url);
    if (leadsToRoom(action)) {
      enterClassroom({ type: isPlayback ? 1 : 0, ...idsIn(url), isIntegrateRoom: true, roomUrl: url });
    } else if (isWebAddress(url)) {
      // A missing or non-numeric `screenType` becomes `NaN` and thus 0.
      $openPage({ loadUrl: url, screenType: Number(query.screenType) || 0 });
    } else {
      // The route's values replace those of the same name in the address: while the route has
      // `courseId=7`, an address with `courseId=5` still leads to course 7.
      await go({ path, query: { ...query, ...router.currentRoute.value.query } });
    }
  }

  function handleClickHeaderAction(action: HeaderAction): void {
    trackLogInfo(action.lmLogInfo);
    const { path, query } = split(action.url ?? '');
    if (isWebAddress(action.url)) {
      $openPage({ loadUrl: action.url });
    } else if (path) {
      // Unlike in a card's action, the address's own values win.
      void go({ path, query: { ...router.currentRoute.value.query, ...query } });
    }
    toastOf(action);
  }

  return { handleClickAction, handleClickHeaderAction };
}
