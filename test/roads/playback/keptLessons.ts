// A client without a network that has lessons on the disk, and the page from which a pupil opens them.
import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { downloadTask, recordings } from '@school/recordings';
import type { School } from '@school/server';
import { type Client, startClient } from '@test/support/client';
import type { WindowInfo } from '@test/support/control';
import { homeWindow, localFolder, patience } from '@test/support/home';
import { Person } from '@test/support/person';
import { testFolder } from '@test/support/tracks';
import { Downloads, UID } from '../lessons/downloads';
import { PlayerRoom } from '../offline/playerRoom';
import { PlaybackRoom } from './playbackRoom';

/**
 * Downloads the wanted lessons with one client, ends it, and starts a second one on the same data
 * folder with the school out of reach. `start` does all of this and leaves the second client on
 * its list of downloaded lessons, where the other methods click and read. The table of tasks
 * serves both halves: its ids and titles go into the downloads, and the titles later find the
 * buttons in the list.
 */
const { single, threeSplit, mixedRoom } = recordings;
const tasks = {
  single: downloadTask(single, UID),
  threeSplit: downloadTask(threeSplit, UID),
  mixedRoom: downloadTask(mixedRoom, UID),
};
export type Kept = keyof typeof tasks;

/** The client only keeps the class itself. This also puts the tutor's rooms before and after it on the disk. */
async function keepAllRooms(downloads: Downloads): Promise<void> {
  const paths = new Map<number, string>();
  for (const room of threeSplit.rooms) {
    // Each room becomes a lesson with a single room, so that its download covers that room alone.
    // Its own id, such as `room12` for room 12, keeps it apart from the task of the whole lesson.
    const alone = { ...single, rooms: [{ ...room, liveStage: 1 as const }] };
    const task = downloadTask(alone, UID, `room${room.liveRoomId}`);
    const title = `Room ${room.liveRoomId}`;
    const { path } = await downloads.download({ ...task, extInfo: { ...task.extInfo, title } });
    paths.set(room.liveRoomId, path);
  }
  const key = `OFFLINE_CACHE_DATA.${UID}.${tasks.threeSplit.id}.extInfo.files`;
  // Only the paths change. The order and the other fields of the lesson's own list of files stay
  // as they were.
  const files = tasks.threeSplit.extInfo.files.map((file) => ({ ...file, path: paths.get(file.liveRoomId) }));
  await downloads.client.do('store', { set: { [key]: files } });
}

export class KeptLessons {
  private constructor(
    readonly client: Client,
    readonly home: WindowInfo,
    readonly folderOf: (lesson: Kept) => string,
  ) {}

  static async start(school: School, wanted: readonly Kept[]): Promise<KeptLessons> {
    const dataDir = await testFolder();
    const downloads = await Downloads.start(school, dataDir);
    for (const name of wanted) {
      const { code } = await downloads.download(tasks[name]);
      // Stops here, since a lesson that is missing would otherwise show up only later, as a button
      // that cannot be found.
      if (code !== 200) throw new Error(`${name} was not kept: ${code}`);
    }
    // Has to come before the client is ended, because it downloads through that client and writes
    // into its store.
    if (wanted.includes('threeSplit')) await keepAllRooms(downloads);
    await downloads.client.kill('SIGTERM');
    const cache = join(localFolder({ dataDir }), 'cache');
    await mkdir(cache, { recursive: true });
    // The pupil is encoded twice: the value in the file is itself a string of JSON.
    const pupil = JSON.stringify({ isLogin: true, uid: UID, uname: '小林' });
    await writeFile(
      join(cache, 'krvLocalStorage.json'),
      JSON.stringify([[{ key: 'win_student_userInfo', val: pupil }]]),
    );

    // From here on, each request to the school is dropped, so this must follow the last download.
    school.answer(() => true, { drop: true });
    const client = await startClient({ school, dataDir });
    await client.raise('network', 'offline');
    const home = await homeWindow(client, '/new-front-win-client/');
    const pupilAtHome = new Person(client, home.pageId, patience);
    await pupilAtHome.clicksAtOnce('回放缓存');
    await pupilAtHome.clicks('已下载');
    return new KeptLessons(client, home, (lesson) => downloads.folderOf(tasks[lesson].id));
  }

  /** Opens a lesson by its button in the list of kept lessons. */
  async open(lesson: Exclude<Kept, 'mixedRoom'>): Promise<PlaybackRoom> {
    await this.clicksPlay(lesson);
    return PlaybackRoom.find(this.client);
  }

  async openMixedRoom(): Promise<PlayerRoom> {
    await this.clicksPlay('mixedRoom');
    return PlayerRoom.find(this.client);
  }

  private clicksPlay = (lesson: Kept): Promise<void> =>
    new Person(this.client, this.home.pageId, patience).clicks(`播放${tasks[lesson].extInfo.title}`);

  /** How much of the lesson was watched according to the list, for instance "已观看50%". */
  async shareOf(lesson: Kept): Promise<string> {
    const { title } = tasks[lesson].extInfo;
    const shown = String(await this.run('document.body.innerText'));
    // `[^]*?` also runs over line breaks and stops at the first share after the title. If nothing
    // matches, the whole text of the page is returned, which then shows up in the failed
    // expectation.
    return new RegExp(`${title}[^]*?(已观看\\d+%|尚未观看)`).exec(shown)?.[1] ?? shown;
  }

  run = (code: string): Promise<unknown> => this.client.run(this.home.pageId, code);

  async backHome(): Promise<void> {
    // The player's window must be gone and the one that is left must be visible.
    await this.client.waitFor(async () => {
      const windows = await this.client.windows();
      return windows.length === 1 && windows[0].visible;
    }, patience);
  }
}
