// What a pupil sees between the click on a class and the class itself, on a desktop and with a slow school.
import { setTimeout as pause } from 'node:timers/promises';
import { expect, test, vi } from 'vitest';
import { lessons } from '@school/class/lesson';
import { settings } from '@school/runtime';
import { wineLacks } from '@test/support/clientSystem';
import { type Display, hasDisplay, openDisplay } from '@test/support/display';
import { schoolOfFile } from '@test/support/home';
import { pixel } from '@test/support/pictures';
import { patience, Pupil } from './classes';

vi.setConfig({ testTimeout: 180_000 });

const SCHOOL_MS = 4000;
const DESKTOP = '#000000';
/** The colour of every window until it shows something, and of the loading picture of older rooms. */
const GROUND = settings.appLaunchColor;
/** On a busy machine, new windows have this colour until the browser has drawn them. It looks almost like GROUND. */
const UNDRAWN = '#ffffff';
/** The colour of the home page's banner, which is at BANNER_AT on this display. */
const BANNER = '#12715b';
const BANNER_AT = [500, 230] as const;

const school = await schoolOfFile();

/** The colours at the screen's edge, over time. Where the edge shows the desktop, the home page's banner counts. */
async function seenUntil(display: Display, isThere: () => Promise<unknown>): Promise<string[]> {
  const colours = new Set<string>();
  let isOver = false;
  const end = isThere().finally(() => (isOver = true));
  while (!isOver) {
    const picture = display.picture();
    const edge = pixel(picture, 4, 400);
    colours.add(edge === DESKTOP ? `home ${pixel(picture, ...BANNER_AT)}` : edge);
    await pause(50);
  }
  await end;
  return [...colours];
}

test.skipIf(!hasDisplay || wineLacks('the colour that a new window has on Windows'))(
  'the home window stays until a live class shows something; older rooms begin with a loading picture',
  async () => {
    const display = await openDisplay({ panel: true });
    const start = Pupil.start(school, display.name);
    const first = await vi.waitUntil(
      () => [pixel(display.picture(), 640, 300)].find((colour) => ![DESKTOP, UNDRAWN].includes(colour)),
      {
        timeout: patience,
      },
    );
    expect(first).toBe(GROUND);
    const pupil = await start;
    const { client } = pupil;
    await client.waitFor(() => pixel(display.picture(), ...BANNER_AT) === BANNER);
    const slowly = (path: string): unknown => school.answer(path, () => pause(SCHOOL_MS).then(() => undefined));

    slowly('/classroom/class/');
    await pupil.enter({ enter: pupil.roomUrl({ pace: 10, lessonId: lessons.live }, '/classroom/class/') });
    const hasSlide = async (): Promise<unknown> => {
      const slides = (await pupil.rooms())[0]?.views.find(
        ({ url, bounds }) => url.includes('/81_') && bounds.width > 1,
      );
      return slides && client.run(slides.pageId, 'document.body.innerText.length > 0');
    };
    const atHome = `home ${BANNER}`;
    const seen = await seenUntil(display, () => client.waitFor(hasSlide, patience));
    expect(seen.filter((colour) => ![GROUND, UNDRAWN].includes(colour))).toEqual([atHome, '#16302a']);
    await pupil.leave((await pupil.rooms())[0]);
    await pupil.atHome();

    school.answer('/math-live/live-room', { body: '<body style="background: #203040"><h1>Lesson</h1>' });
    slowly('/math-live/live-room');
    await client.waitFor(() => pixel(display.picture(), ...BANNER_AT) === BANNER);
    await pupil.enter(school.url('course', '/math-live/live-room?lessonId=1&courseId=2'));
    const isUncovered = () => pixel(display.picture(), 4, 400) === '#203040';
    // The browser opens a second window for the room, which may be seen over the home window while it is still empty.
    const possible = [atHome, `home ${GROUND}`, `home ${UNDRAWN}`, GROUND, UNDRAWN, '#203040'];
    const seenThen = await seenUntil(display, () => client.waitFor(isUncovered, patience));
    expect(seenThen).toContain(GROUND);
    expect(possible).toEqual(expect.arrayContaining(seenThen));
  },
);
