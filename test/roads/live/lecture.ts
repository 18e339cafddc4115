// Takes a pupil into a connected class that shows the test's own page.
import type { LiveRoom, Terms } from '@school/live';
import type { SignalRecord } from '@/business/signal/types';
import type { WindowInfo } from '@test/support/control';
import { patience, type Pupil } from '../room/classes';
import { LECTURE_PATH, lecturePage, type LectureSetup, liveCourse } from './lecturePage';

export { recordedCourse } from './lecturePage';

export interface LectureWishes extends Partial<LectureSetup> {
  /** The terms of the connection, unless `lcsConfig` is given. */
  terms?: Terms;
  /** More parameters for the room's address. `ai` makes it an AI room. */
  query?: Record<string, string | number>;
}

const UID = 1;
let lastLesson = 9000;

/** A lecture in a class. By default, each has its own lesson and live room. */
export class Lecture {
  private constructor(
    readonly pupil: Pupil,
    readonly window: WindowInfo,
    /** The number of the page in the view "room". */
    readonly page: number,
    readonly setup: LectureSetup,
  ) {}

  /** Enters a class and waits until the lecture is connected. */
  static async enter(pupil: Pupil, wishes: LectureWishes = {}): Promise<Lecture> {
    const lecture = await Lecture.open(pupil, wishes);
    await lecture.bootstrap();
    await lecture.start();
    await lecture.connected();
    return lecture;
  }

  /** Opens a room with its view "room", without starting the lecture. `go` can open it in another way. */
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

  /** The live room at the school. */
  get live(): LiveRoom {
    return this.pupil.school.live.room(this.setup.liveRoomId);
  }

  run = (code: string): Promise<unknown> => this.pupil.client.run(this.page, code);

  bootstrap = () => this.run(`prepare(${JSON.stringify(this.setup)})`);

  start = () => this.run('ZI2Dodeve.invokeMethod.lectureStart({})');

  connected = () => this.pupil.client.waitFor(() => this.live.pupils.length > 0, patience);

  /** Reports the position of the media. Signals of channel 6 are delivered up to there. */
  clock = (time: number) => this.run(`ZI2Dodeve.signalPlayer.signTimeSync(${time}, Date.now(), 0)`);

  /** Waits until the page has got so many signals, and returns all of them. */
  got = (count = 0): Promise<SignalRecord[]> =>
    this.pupil.client.waitFor(() => this.run(`got.length >= ${count} && got`), patience) as Promise<SignalRecord[]>;

  updates = () => this.run('updates') as Promise<{ event: string; data: unknown }[]>;

  async leave(): Promise<void> {
    await this.pupil.leave(this.window);
    await this.pupil.atHome();
  }
}
