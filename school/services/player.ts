// The player of recorded lessons. The school serves the pages that clients also have on disk, and a page that leads
// there.
import type { Answer, SchoolRequest } from '../answers';
import { videos } from '../media/videos';
import { hosts } from '../names';
import { type RecordedRoom, recordingOf, streamUrl } from '../recordings';
import { lessonById } from '../world';
import { application } from './application';
import type { Route } from './route';

const BASE = '/elearning/course/';

/** If the class itself is on the pupil's disk, it is played from there instead of a stream. */
function roomEntry({ video, liveStage, ...room }: RecordedRoom, kept?: string): object {
  const isKept = kept && liveStage === 1;
  // Groups of addresses. All addresses in a group lead to the same video.
  const source = isKept ? { path: kept } : { url: [[streamUrl(video)]] };
  return { ...room, liveStage, liveRoomName: videos[video].title, ...source };
}

/** Writes a value for a script in a page. No text in the value may end that script. */
const inScript = (value: unknown): string => JSON.stringify(value).replaceAll('<', '\\u003c');

const unknownLesson: Answer = { status: 404, headers: { 'content-type': 'text/plain' }, body: 'No such recording' };

/**
 * The first page of a room window. It stores what to play, and opens the player, which needs another kind of window.
 */
function door({ query }: SchoolRequest): Answer {
  const recording = recordingOf(query.lessonId);
  if (!recording) return unknownLesson;
  const { lessonId, isThree, rooms } = recording;
  const { name, course } = lessonById(lessonId)!;
  const kept = query.lessonVideo;
  const lesson = { lessonId, title: name, isThree, files: rooms.map((room) => roomEntry(room, kept)) };
  const address = new URLSearchParams({
    os: 'stuwin',
    lessonId: String(lessonId),
    lessonName: name,
    courseId: String(course.id),
    lessonVideo: kept || streamUrl(rooms[0].video),
  });
  const body = `<!doctype html><html lang="zh-CN"><title>回放</title><link rel="icon" href="data:,">
<style>html { background: #16302a }</style>
<script type="module">
  const { invokeMethod } = window.ZI2Dodeve;
  localStorage.setItem('current_playback_cache', ${inScript(JSON.stringify(lesson))});
  const player = new URL(${inScript(`${BASE}videoplayer?${address}`)}, location);
  player.searchParams.set('versionCode', localStorage.getItem('vsCode') ?? '');
  await invokeMethod.registerEnterRoomFlowConfig(['init', 'player']);
  await invokeMethod.registerEnterRoomPageConfig({ player: player.href });
  await invokeMethod.pageSwitch('init', '', { isSanLive: true });
</script></html>`;
  return { body, headers: { 'content-type': 'text/html; charset=utf-8' } };
}

const COIN_SOUND = 'static/win-common/widget/components/credit-icon/resource/coin.mp3';

const [plain, threeSplit, ...scripts] = application({
  folder: 'dist/client/static/common_resource/win-client-player',
  host: hosts.www,
  base: BASE,
  pages: {
    videoplayer: 'videoplayer.html',
    videoplayer_tss: 'videoplayer_tss.html',
    'common.js': 'common.js',
    [COIN_SOUND]: COIN_SOUND,
  },
});

export const player: readonly Route[] = [
  { host: hosts.www, method: 'GET', path: `${BASE}playback`, answer: door },
  // Clients know only one address for both pages.
  {
    ...plain,
    answer: (request) => (recordingOf(request.query.lessonId)?.isThree ? threeSplit : plain).answer(request),
  },
  threeSplit,
  ...scripts,
];
