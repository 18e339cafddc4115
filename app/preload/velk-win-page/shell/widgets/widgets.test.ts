// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { h, nextTick, ref, withDirectives } from 'vue';
import { $Dialog } from './dialog';
import EmptyState from './EmptyState.vue';
import { vImgLoad } from './imgLoad';
import { $imgPreview } from './imgPreview';
import { $loading } from './loading';
import { mountAtEnd } from './mount';
import { $toast } from './toast';

const { body } = document;
/**
 * Reads the whole page, so an exact match also proves that nothing else is left on it.
 */
const shown = (): string => body.textContent.trim();
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);
const find = (selector: string) => body.querySelector<HTMLElement>(selector);

async function click(selector: string, times = 1): Promise<void> {
  // The clicks follow each other without a redraw between them. Vue draws their combined result
  // once, before `nextTick` resolves.
  for (let n = 0; n < times; n++) find(selector)!.click();
  await nextTick();
}

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  vi.unstubAllGlobals();
  body.replaceChildren();
});

test('a second toast takes the place of the first, for the first one’s time', async () => {
  $toast({ msg: '一' });
  await pass(1000);
  // The second call restarts the time but keeps the first duration of 3000 ms, so its own 10,000
  // has no effect. Its markup must appear as plain text.
  $toast({ msg: '<b>二</b>', duration: 10_000 });
  await pass(2999);
  expect(shown()).toBe('<b>二</b>');
  await pass(1);
  expect(body.children).toHaveLength(0);
  // The former toast is gone, so this one is new and its own duration counts.
  $toast({ msg: '三', duration: 10 });
  expect(shown()).toBe('三');
  await pass(10);
  expect(shown()).toBe('');
});

test('a dialog leaves the page when it closes, and its backdrop closes it only on request', async () => {
  // The text counts down from 3: after two seconds it reads 1, and after the third the dialog
  // closes itself.
  const dialog = new $Dialog({ type: 3, mainContent: '下课', subContent: '%d 秒' });
  dialog.show();
  await click('.quit-layer');
  await pass(2000);
  expect(shown()).toBe('下课1 秒');
  await pass(1000);
  expect(body.children).toHaveLength(0);
  // `hide` has dropped the built elements, so the dialog is built anew and counts from 3 again.
  dialog.show();
  expect([shown(), document.activeElement]).toEqual(['下课3 秒', find('[role=dialog]')]);
  dialog.hide();

  new $Dialog({ mainContent: '提示', closeOnLayer: true }).show();
  await click('.quit-layer');
  expect(body.children).toHaveLength(0);
});

test('the window has one mask, and one that fades leaves the next its classes', async () => {
  const first = $loading({ lock: true, text: '一' });
  expect($loading({ text: '二' })).toBe(first);
  first.close();
  const second = $loading({ lock: true, text: '三' });
  // Closing twice must do nothing. The window's mask is now `second`, and the next call has to
  // find it still registered.
  first.close();
  expect($loading()).toBe(second);
  // The first mask's fade ends here. Both classes stay on the body, because the second mask still
  // needs them.
  await pass(600);
  expect([shown(), body.className]).toEqual(['三', 'loading-parent--relative loading-parent--hidden']);
  second.close();
  await pass(600);
  expect([body.children.length, body.className]).toEqual([0, '']);
});

test('a mask over a placed element leaves its classes alone', () => {
  body.innerHTML = '<p class="own" style="position: absolute"></p>';
  // The element is already positioned, and `lock` counts only for a mask over the whole window, so
  // no class is added.
  $loading({ target: '.own', lock: true });
  expect(find('p')?.className).toBe('own');
  expect(find('p .loading-mask:not(.fullscreen)')).not.toBeNull();
});

test('a picture shows once it has loaded, and only if it is still wanted', async () => {
  const trials: Record<string, HTMLImageElement> = {};
  // An arrow function could not be called with `new`. The returned object replaces the instance,
  // and its setter files each trial under its address, so the test decides when and how a loading
  // ends.
  vi.stubGlobal('Image', function () {
    return Object.defineProperty({}, 'src', {
      set(this: HTMLImageElement, src: string) {
        trials[src] = this;
      },
    });
  });
  const url = ref('slow');
  const picture = (props: object) => withDirectives(h('img', props), [[vImgLoad, url.value]]);
  mountAtEnd(() => picture({ 'default-img': 'default' }));
  const end = (src: string, how: 'onload' | 'onerror'): void => void trials[src][how]?.(new Event(how));
  const state = () => [find('img')?.getAttribute('src'), find('img')?.style.opacity, find('img')?.style.display];
  expect(state()).toEqual(['default', '', '']);
  url.value = 'quick';
  await nextTick();
  end('quick', 'onload');
  // This picture arrives after another was asked for, so it must not replace "quick".
  end('slow', 'onload');
  expect(state()).toEqual(['quick', '', '']);
  url.value = 'broken';
  await nextTick();
  end('broken', 'onerror');
  expect(state()).toEqual(['default', '', '']);

  body.replaceChildren();
  // A new element without a default picture, while "broken" is still wanted. It keeps its place,
  // though invisible, until the loading fails, and then gives the place up.
  mountAtEnd(() => picture({}));
  expect(state()).toEqual([null, '0', '']);
  end('broken', 'onerror');
  expect(state()).toEqual([null, '0', 'none']);
});

test.each([
  [{ name: 'offline' }, undefined, '哎呀，加载失败了，刷新试一下吧刷新'],
  [{ name: 'error', text: '' }, undefined, '哎呀，加载失败了，刷新试一下吧～刷新'],
  [{ name: 'other', text: '', title: '空' }, { 'empty-btn': () => [] }, '空这里什么都没有哦～'],
])('the empty state of %j', (props, slots, text) => {
  mountAtEnd(() => h(EmptyState, props, slots));
  expect(shown()).toBe(text);
});

test('the preview zooms within bounds, and begins afresh with each picture', async () => {
  $imgPreview({ imgList: ['a.png', 'b.png'] });
  const look = () => [find('img')?.getAttribute('src'), find('img')?.style.scale, find('img')?.style.rotate];
  await click('[aria-label=缩小]', 15);
  // Five quarter turns add up to 450 degrees and are not reduced to 90.
  await click('[aria-label=旋转]', 5);
  expect(look()).toEqual(['a.png', '0.1', '450deg']);
  expect(document.activeElement).toBe(find('[role=dialog]'));
  await click('[aria-label=下一张]');
  // More clicks than needed, so the scale stops at its upper bound of 10, as it stopped at 0.1
  // before.
  await click('[aria-label=放大]', 120);
  expect(look()).toEqual(['b.png', '10', '0deg']);
  expect(find(':disabled')?.getAttribute('aria-label')).toBe('下一张');
  await click('.area');
  expect(body.children).toHaveLength(0);
  $imgPreview({ imgList: ['a.png'] });
  // The ending fits the labels of both the previous and the next button, and a single picture has
  // neither.
  expect(find('[aria-label$=一张]')).toBeNull();
});
