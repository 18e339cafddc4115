// Overlays over a class, on a real display: a click must reach what the person sees under the mouse.
import { setTimeout as sleep } from 'node:timers/promises';
import { expect, test, vi } from 'vitest';
import type { Rect } from '@/shell';
import { classPageScript } from '@test/support/classPageScript.mjs';
import { type Display, hasDisplay, openDisplay } from '@test/support/display';
import { schoolOfFile } from '@test/support/home';
import { pixel } from '@test/support/pictures';
import { HeldOverlay, holdOverlays } from './heldOverlays';
import { openRoom, type Room } from './openRoom';

vi.setConfig({ testTimeout: 120_000 });

const school = await schoolOfFile();
school.answer('/kit.js', await classPageScript());
school.answer('/mix-room-live/room', {
  body: `<!doctype html><script src="/kit.js"></script>
    <button style="position: fixed; inset: 40% 45%; background: #00ff00" onclick="clicks++">举手</button>
    <input aria-label="聊天" style="position: fixed; left: 10px; top: 400px">
    <script>clicks = 0</script>`,
});

class OnDisplay {
  private constructor(
    private readonly display: Display,
    readonly room: Room,
    readonly lead: number,
  ) {}

  /** Opens a class whose page fills its window. */
  static async open(): Promise<OnDisplay> {
    const display = await openDisplay({ panel: true });
    const room = await openRoom(school, '', { display: display.name });
    await room.client.waitFor(() => display.activeWindow().width === 1280);
    const [width, height] = (await room.run('[innerWidth, innerHeight]')) as number[];
    const url = school.url('course', '/mix-room-live/room');
    const lead = await room.view({ name: 'room', url, bounding: { x: 0, y: 0, width, height } });
    await holdOverlays(room.client, lead);
    return new OnDisplay(display, room, lead);
  }

  run = (code: string, page = this.lead): Promise<unknown> => this.room.client.run(page, code);

  /** Clicks with the real mouse, at the place on the screen where a page shows this element. */
  async clicks(name: string, page = this.lead): Promise<void> {
    const look = `[...document.querySelectorAll('button, input')]
      .find((one) => [one.innerText, one.ariaLabel].includes('${name}'))?.getBoundingClientRect().toJSON()`;
    const { x, y, width, height } = (await this.room.client.waitFor(() => this.run(look, page))) as Rect;
    const window = this.display.activeWindow();
    this.display.click(window.x + x + width / 2, window.y + y + height / 2);
  }

  /** Returns all colours that the middle of the screen has within this time. */
  async watches(ms: number): Promise<string[]> {
    const seen = new Set<string>();
    for (const end = Date.now() + ms; Date.now() < end; await sleep(20))
      seen.add(pixel(this.display.picture(), 600, 400));
    return [...seen];
  }

  types = (text: string): void => this.display.type(text);

  overlays = async (): Promise<number[]> =>
    (await this.room.client.windows())
      .flatMap(({ views }) => views)
      .filter(({ url }) => url.includes('common-ui'))
      .map(({ pageId }) => pageId);

  /** Waits for the overlay with this text. */
  async overlay(words: string): Promise<HeldOverlay> {
    const { client } = this.room;
    const page = await client.waitFor(async () => {
      for (const page of await this.overlays())
        if (String(await client.run(page, 'document.body.innerText')).includes(words)) return page;
      return null;
    });
    return HeldOverlay.at(client, page);
  }
}

test.skipIf(!hasDisplay)('while a praise is shown, the class and the help centre can still be used', async () => {
  const pupil = await OnDisplay.open();
  // An older copy of the overlay library does not say which views let clicks through.
  await pupil.run(`{
    const { bvManager } = ZI2Dodeve, { createBrowserView } = bvManager;
    bvManager.createBrowserView = ({ isClickedThrough, ...options }) => createBrowserView(options);
    null;
  }`);
  await pupil.run(`void kit.facade.singlePraise({ isSelf: false, to: '乐乐', data: { type: 2, content: '真棒' } })`);
  const praise = await pupil.overlay('乐乐，真棒');
  // The praise lets clicks through only a moment after it has appeared.
  const raisesHand = async (): Promise<unknown> => {
    await pupil.run('clicks = 0');
    await pupil.clicks('举手');
    await sleep(500);
    return pupil.run('clicks');
  };
  await expect.poll(raisesHand).toBe(1);
  await pupil.clicks('聊天');
  await expect.poll(() => pupil.run('document.hasFocus() && document.activeElement.tagName')).toBe('INPUT');
  pupil.types('ok');
  await expect.poll(() => pupil.run('document.querySelector("input").value')).toBe('ok');

  await pupil.run('void kit.facade.helpCenter()');
  const help = await pupil.overlay('遇见问题怎么办？');
  await pupil.clicks('刷新', help.pageId);
  await expect.poll(() => pupil.overlays()).toEqual([praise.pageId]);
});

test.skipIf(!hasDisplay)('a dialog or toast that is closed before it has appeared never appears', async () => {
  const pupil = await OnDisplay.open();
  // The colour of the button in the middle.
  const usual = ['#00ff00'];
  await expect.poll(() => pupil.watches(100)).toEqual(usual);
  const ways = {
    'at once': (call: string) => `ZI2Dodeve.clientUI.${call}.close()`,
    'while it loads': (call: string) => `void setTimeout(ZI2Dodeve.clientUI.${call}.close, 20)`,
  };
  for (const [when, way] of Object.entries(ways)) {
    for (const call of ['dialog({ msg: "请稍候" })', 'toast({ loading: true, duration: 9000 })']) {
      await pupil.run('clicks = 0');
      await pupil.run(way(call));
      expect(await pupil.watches(1000), `${call} ${when}`).toEqual(usual);
      await pupil.clicks('举手');
      await expect.poll(() => pupil.run('clicks')).toBe(1);
    }
  }
  await pupil.run(`ZI2Dodeve.clientUI.dialog({ msg: "不要了", mounted: (close) => close() }), null`);
  expect(await pupil.watches(1000)).toEqual(usual);
});
