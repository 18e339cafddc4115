// Reads from the address which room this page is, and opens the next pages.
const query = new URLSearchParams(location.search);
const methods = window.ZI2Dodeve?.invokeMethod;

const lessonId = query.get('lessonId') ?? '1';
export const isInClient = methods !== undefined;
export const isSplit = query.get('page') === 'split';
export const title = `${isSplit ? '三分屏教室' : query.get('ai') ? 'AI 教室' : '直播教室'} · ${lessonId} 号`;
export const otherLesson = lessonId === '2' ? '1' : '2';
/** Whether the pupil has asked for the three-split pages, which can only be reached from a live room. */
export const isOnlyPassed = query.get('then') === 'split';

function address(change: Record<string, string> = {}): string {
  const url = new URL(location.href);
  url.searchParams.delete('then');
  for (const [key, value] of Object.entries(change)) url.searchParams.set(key, value);
  return url.href;
}

export function switchRoom(): void {
  void methods?.goClassRoom(JSON.stringify({ enter: address({ lessonId: otherLesson, page: '' }), switchRoom: true }));
}

/** Registers the next pages with the client, which then opens them. */
export async function goToSplit(): Promise<void> {
  await methods?.registerEnterRoomFlowConfig(['init', 'roomContainer']);
  await methods?.registerEnterRoomPageConfig({ init: address(), roomContainer: address({ page: 'split' }) });
  await methods?.pageSwitch('init', '', { isSanLive: true });
}

export function leave(): void {
  void methods?.exitClassRoom();
}
