// What a pupil sees between the click on a class and the class, on a desktop and with a school that takes its time.
import { setTimeout as pause } from 'node:timers/promises';
import { expect, test, vi } from 'vitest';
import { lessons } from '@school/class/lesson';
import { type Display, hasDisplay, openDisplay } from '@test/support/display';
import { schoolOfFile } from '@test/support/home';
import { pixel } from '@test/support/pictures';
import { patience, Pupil } from './classes';

vi.setConfig({ testTimeout: 180_000 });

const SCHOOL_MS = 4000;
/** The desktop needs a moment to bring up a window. On a busy machine it is a long one, but far shorter than the wait. */
const CHANGE_MS = 1500;
const DESKTOP = '#000000';

const school = await schoolOfFile();

/** The colours that the screen's edge has for more than a moment. Before the class, those of the home window count, too. */
async function seenUntil(display: Display, isThere: () => Promise<unknown>): Promise<string[]> {
  const times = new Map<string, number>();
  let isOver = false;
  const end = isThere().finally(() => (isOver = true));
  while (!isOver) {
    const begin = Date.now();
    const picture = display.picture();
    const edge = pixel(picture, 4, 400);
    const colour = edge === DESKTOP ? `home ${pixel(picture, 160, 400)}` : edge;
    await pause(50);
    times.set(colour, (times.get(colour) ?? 0) + Date.now() - begin);
  }
  await end;
  return [...times].filter(([, ms]) => ms > CHANGE_MS).map(([colour]) => colour);
}

test.skipIf(!hasDisplay)(
  'the home window stays until a live class has a picture; an older room has its loading picture',
  async () => {
    const display = await openDisplay({ panel: true });
    const pupil = await Pupil.start(school, display.name);
    const { client } = pupil;
    await client.waitFor(() => display.activeWindow().width === 1078);
    const slowly = (path: string): unknown => school.answer(path, () => pause(SCHOOL_MS).then(() => undefined));

    slowly('/classroom/class/');
    await pupil.enter({ enter: pupil.roomUrl({ pace: 10, lessonId: lessons.live }, '/classroom/class/') });
    const hasSlide = async (): Promise<unknown> => {
      const slides = (await pupil.rooms())[0]?.views.find(
        ({ url, bounds }) => url.includes('/81_') && bounds.width > 1,
      );
      return slides && client.run(slides.pageId, 'document.body.innerText.length > 0');
    };
    const ground = '#16302a';
    expect(await seenUntil(display, () => client.waitFor(hasSlide, patience))).toEqual([
      expect.stringMatching(/^home/),
      ground,
    ]);
    await pupil.leave((await pupil.rooms())[0]);
    await pupil.atHome();

    school.answer('/math-live/live-room', { body: '<body style="background: #203040"><h1>Lesson</h1>' });
    slowly('/math-live/live-room');
    await client.waitFor(() => display.activeWindow().width === 1078);
    await pupil.enter(school.url('course', '/math-live/live-room?lessonId=1&courseId=2'));
    const isUncovered = () => pixel(display.picture(), 4, 400) === '#203040';
    expect(await seenUntil(display, () => client.waitFor(isUncovered, patience))).toContain('#eaf5f1');
  },
);
