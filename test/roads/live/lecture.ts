// Leads a pupil into a connected class whose pages are the road's own.
import type { LiveRoom, Terms } from '@school/live';
import type { SignalRecord } from '@/business/signal';
import type { WindowInfo } from '@test/support/control';
import { patience, type Pupil } from '../room/classes';
import { LECTURE_PATH, lecturePage, type LectureSetup, liveCourse } from './lecturePage';

export { liveCourse, recordedCourse } from './lecturePage';

export interface LectureWishes extends Partial<LectureSetup> {
  /** Of the connection, unless `lcsConfig` is given. */
  terms?: Terms;
  /** More of the room's address; `ai` makes it an AI room. */
  query?: Record<string, string | number>;
}

const UID = 1;
let lastLesson = 9000;

/** Every lecture has a lesson and a live room of its own, unless it is given one. */
export class Lecture {
  private constructor(
    readonly pupil: Pupil,
    readonly window: WindowInfo,
    /** Number of the page of the view "room". */
    readonly page: number,
    readonly setup: LectureSetup,
  ) {}

  /** Bootstrapped, started, and connected. */
  static async enter(pupil: Pupil, wishes: LectureWishes = {}): Promise<Lecture> {
    const lecture = await Lecture.open(pupil, wishes);
    await lecture.bootstrap();
    await lecture.start();
    await lecture.connected();
    return lecture;
  }

  /** The room is there with its view "room", and has asked for nothing yet. `go` leads there in another way. */
  static async open(pupil: Pupil, wishes: LectureWishes = {}, go = (url: string) => pupil.enter({ enter: url })) {
    const { client, school } = pupil;
    const { terms, query, lessonId = ++lastLesson, liveRoomId = lessonId * 10, ...given } = wishes;
    const lcsConfig = [school.live.room(liveRoomId).config(UID, terms)];
    const usual = { lcsConfig, courseConfig: liveCourse, packages: [], numbers: [], options: {} };
    school.answer(LECTURE_PATH, { body: lecturePage });

    const url = pupil.roomUrl({ lessonId, ...query }, LECTURE_PATH);
    await go(url);
    const window = await pupil.inRoom(lessonId);
    const made = `ZI2Dodeve.bvManager.createBrowserView(${JSON.stringify({ name: 'room', url })})`;
    const page = (await client.run(window.pageId, `${made}.then(({ data }) => data.bvId)`)) as number;
    await client.waitFor(() => client.run(page, 'Boolean(window.prepare)'), patience);
    return new Lecture(pupil, window, page, { lessonId, liveRoomId, ...usual, ...given });
  }

  /** The school's side. */
  get live(): LiveRoom {
    return this.pupil.school.live.room(this.setup.liveRoomId);
  }

  run = (code: string): Promise<unknown> => this.pupil.client.run(this.page, code);

  bootstrap = () => this.run(`prepare(${JSON.stringify(this.setup)})`);

  start = () => this.run('ZI2Dodeve.invokeMethod.lectureStart({})');

  connected = () => this.pupil.client.waitFor(() => this.live.pupils.length > 0, patience);

  /** Tells where the media stands; the signals of channel 6 up to there go out. */
  clock = (time: number) => this.run(`ZI2Dodeve.signalPlayer.signTimeSync(${time}, Date.now(), 0)`);

  /** All signals of the page so far, once there are as many. */
  got = (count = 0): Promise<SignalRecord[]> =>
    this.pupil.client.waitFor(() => this.run(`got.length >= ${count} && got`), patience) as Promise<SignalRecord[]>;

  updates = () => this.run('updates') as Promise<{ event: string; data: unknown }[]>;

  async leave(): Promise<void> {
    await this.pupil.leave(this.window);
    await this.pupil.atHome();
  }
}
