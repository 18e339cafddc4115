import { expect, it } from 'vitest';
import type { PageServices } from '../pages/page';
import { View } from './view';
import type { Window } from './window';

type Size = [width: number, height: number];

/** A view over the whole window. The window's document answers when the test says so. */
function viewIn(size: Size) {
  const answers: ((size: Size) => void)[] = [];
  const window = { contentSize: () => size, place: () => new Promise<Size>((done) => answers.push(done)) };
  const view = new View(window as unknown as Window, { userAgent: () => '' } as PageServices, {});
  return {
    view,
    /** The client hears of the window's new size. */
    hear: (heard: Size): void => {
      size = heard;
      view.windowResized();
    },
    answer: async (answered: Size): Promise<void> => {
      for (const done of answers.splice(0)) done(answered);
      await new Promise(setImmediate);
    },
    width: () => view.bounds().width,
  };
}

const lay = (view: View, width: number): void => view.setBounds({ x: 0, y: 0, width, height: 500 });
const keepsShare = (view: View): void => view.keepShare();
const follows = (view: View): void => view.follow({ width: true });

it.each([keepsShare, follows])(
  'a view that was laid for the window’s new size keeps that place (%o)',
  async (begin) => {
    const { view, hear, answer, width } = viewIn([1000, 500]);
    lay(view, 1000);
    begin(view);
    await answer([1000, 500]);
    // The page is quicker than the window's notice, which comes after the answer or before it.
    lay(view, 2000);
    await answer([2000, 500]);
    hear([2000, 500]);
    expect(width()).toBe(2000);
    lay(view, 800);
    hear([800, 500]);
    await answer([800, 500]);
    expect(width()).toBe(800);
    // Without a word from the page, the view changes with its window.
    hear([1600, 500]);
    expect(width()).toBe(1600);
  },
);

it('a view that was laid for the window’s last size follows to the new one', async () => {
  const { view, hear, answer, width } = viewIn([1000, 500]);
  view.keepShare();
  lay(view, 500);
  hear([2000, 500]);
  await answer([1000, 500]);
  expect(width()).toBe(1000);
});
