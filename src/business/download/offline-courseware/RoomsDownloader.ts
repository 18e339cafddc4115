import { LectureDownloader } from './LectureDownloader';
import type { Extent, JobCallback, JobEvent, LectureDownloadTask } from './types';

/** The recording of one room. */
interface RoomFile {
  /** The id is unique within the lesson. */
  id?: string | number;
  url?: string;
  fileSize?: number;
  liveStage?: unknown;
  path?: string;
  [more: string]: unknown;
}

/** The `liveStage` of the room for the class itself. The tutor's rooms come before and after it. */
const CLASS = 1;

/** Returns the rooms of a lesson that have a recording. */
export const roomsOfTask = ({ url, extInfo }: Pick<LectureDownloadTask, 'url' | 'extInfo'>): RoomFile[] =>
  !url && Array.isArray(extInfo?.files) ? (extInfo.files as RoomFile[]).filter((room) => room?.url) : [];

const sizeOf = ({ fileSize }: RoomFile): number => Number(fileSize) || 0;

/**
 * Downloads all rooms of a lesson, one after the other, and reports them as one download. Segments of different rooms
 * may have the same names, so each room has its own folder inside the lesson's folder.
 */
export class RoomsDownloader {
  private readonly rooms: RoomFile[];
  private running?: LectureDownloader;
  private needStop = false;
  /** The bytes of the rooms that are finished. */
  private present = 0;

  constructor(
    private readonly options: LectureDownloadTask,
    private readonly report: JobCallback,
  ) {
    this.rooms = roomsOfTask(options);
  }

  async start(): Promise<void> {
    const files: RoomFile[] = [];
    for (const room of this.rooms) {
      const end = await this.fetch(room);
      if (!end || (this.needStop && files.length + 1 < this.rooms.length)) return;
      this.present += end.total;
      files.push({ ...room, path: end.path });
    }
    const { path } = files.find(({ liveStage }) => Number(liveStage) === CLASS) ?? files[0];
    this.report('end', { code: 200, path, total: this.present, current: this.present, extInfo: { files } });
  }

  stop(): void {
    this.needStop = true;
    this.running?.stop();
  }

  /** Resolves to nothing if the download does not succeed. It has been reported then. */
  private fetch(room: RoomFile): Promise<Extent | undefined> {
    const { extInfo } = this.options;
    const options = { ...this.options, url: String(room.url), extInfo: { ...extInfo, fileSize: sizeOf(room) } };
    return new Promise((done) => {
      const hear = (...[event, data]: JobEvent): void => {
        if (event === 'end') return done(data);
        if (event === 'progress') return this.report(event, this.ofAll(data));
        if (event === 'error' || event === 'stop') done(undefined);
        this.report(...([event, data] as JobEvent));
      };
      this.running = new LectureDownloader(options, hear, String(room.id));
      void this.running.start();
    });
  }

  private ofAll<Progress extends Extent>(progress: Progress): Progress {
    const current = this.present + progress.current;
    return { ...progress, current, total: this.rooms.reduce((sum, room) => sum + sizeOf(room), 0) };
  }
}
