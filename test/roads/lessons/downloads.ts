// A home page that downloads lessons, with helpers to control and check the downloads.
import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { decodeM3u8 } from '@/addons/natives/playlistCodec';
import type { OfflineLesson } from '@/common/system/file-manager/lessons';
import type { School } from '@school/server';
import { type Client, startClient } from '@test/support/client';
import { homeWindow, localFolder, patience } from '@test/support/home';

export const UID = 7;

export interface Report {
  id: string;
  type?: 'progress' | 'done';
  code: number;
  path: string;
  [more: string]: unknown;
}

const homePage = `<!doctype html><meta charset="utf-8"><title>Home</title><p>Lessons</p>
<script>
  window.reports = [];
  window.keep = (report) => reports.push(report);
  window.downloads = new KCefClient.LectureDownloadManager();
  window.files = new KCefClient.FileManager();
</script>`;

export class Downloads {
  private constructor(
    readonly client: Client,
    private readonly page: number,
  ) {}

  static async start(school: School, dataDir?: string): Promise<Downloads> {
    school.answer({ path: '/home' }, { body: homePage });
    const client = await startClient({ school, dataDir });
    const downloads = new Downloads(client, (await homeWindow(client)).pageId);
    await client.waitFor(() => downloads.run('Boolean(window.files)'), patience);
    // The pupil has signed in before.
    await client.do('store', { set: { 'appInfo.uid': UID } });
    return downloads;
  }

  run = (code: string): Promise<unknown> => this.client.run(this.page, code);

  ask = (method: string, argument: unknown): Promise<unknown> =>
    this.run(`downloads.${method}(${JSON.stringify(argument)}, keep)`);

  /** Waits for the lesson's first report of this type. The report of a stop has no id. */
  report = (id: string | undefined, type: Report['type']): Promise<Report> =>
    this.client.waitFor(
      async () => ((await this.run('reports')) as Report[]).find((one) => one.id === id && one.type === type),
      patience,
    );

  async download(task: { id: string; extInfo?: object }): Promise<Report> {
    await this.ask('startDownload', task);
    return this.report(task.id, 'done');
  }

  record = async (id: string): Promise<OfflineLesson | undefined> =>
    (await this.client.do('store', { get: `OFFLINE_CACHE_DATA.${UID}.${id}` })) as OfflineLesson | undefined;

  folderOf = (id: string): string => join(localFolder(this.client), 'offlineFiles/video', `${UID}_${id}`);
}

/** The client's records of the pupil's lessons, with their folders, in the order in which they were requested. */
export async function keptLessons(client: Client, uid: number): Promise<(OfflineLesson & { folder: string })[]> {
  const records = (await client.do('store', { get: `OFFLINE_CACHE_DATA.${uid}` })) as Record<string, OfflineLesson>;
  const folderOf = (id: string): string => join(localFolder(client), 'offlineFiles/video', `${uid}_${id}`);
  return Object.entries(records ?? {}).map(([id, record]) => ({ ...record, folder: folderOf(id) }));
}

/** The names of the segments in the folder. Throws an error if one differs from the school's. */
export async function wholeSegments(folder: string, all: { name: string; content: Buffer }[]): Promise<string[]> {
  const names = await readdir(folder).catch((): string[] => []);
  const present = all.filter(({ name }) => names.includes(name));
  for (const { name, content } of present) {
    if (!content.equals(await readFile(join(folder, name)))) throw new Error(`${name} is not the school's`);
  }
  return present.map(({ name }) => name);
}

export const segmentLines = async (path: string): Promise<string[]> =>
  decodeM3u8({ content: await readFile(path, 'utf8'), filename: path })
    .split('\n')
    .filter((line) => line && !line.startsWith('#'));
