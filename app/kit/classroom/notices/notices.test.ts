// @vitest-environment jsdom
import { afterEach, expect, test, vi } from 'vitest';
import { ClassWindow } from '@test/support/classWindow';

async function page() {
  const window = new ClassWindow();
  const load = async () => ({ ...(await import('./commonUI')), ...(await import('./room')) });
  return { window, ...(await window.page('/common-ui.html', load)) };
}

const shown = (): string => document.body.textContent;
const press = (text: string) =>
  [...document.querySelectorAll('button')].find((one) => one.textContent.trim() === text)!.click();
const buttons = { confirmBtn: { text: '好' }, closeBtn: { text: '不' } };

afterEach(() => document.body.replaceChildren());

test('an overlay’s dialog shows cleaned markup, reports its buttons and stays until it is closed by name', async () => {
  const { window, openCommonUIDialog, closeCommonUIDialogs } = await page();
  openCommonUIDialog({ ...buttons, componentName: 'a', msg: '<b>粗</b><img src="x" onerror="run()">' });
  expect(document.querySelector('.message')!.innerHTML).toBe('<b>粗</b><img src="x">');
  press('好');
  press('不');
  expect(window.sent).toEqual(
    ['onConfirmClick', 'onCloseClick'].map((name) => ({ name, data: { componentName: 'a', type: 'Dialog' } })),
  );
  expect(shown()).toContain('提示');

  for (const componentName of ['a', 'b']) openCommonUIDialog({ componentName });
  expect(['a', 'a', 'b', 'b'].map(closeCommonUIDialogs)).toEqual(['a', '', 'b', undefined]);
  expect(shown()).toBe('');
});

test.each([
  ['好', 'onConfirmClick'],
  ['不', 'onCloseClick'],
])(
  'a dialog with a picture that closes in the page on "%s" reports that answer, and frees its view',
  async (text, event) => {
    const { window, openCommonUIDialog } = await page();
    openCommonUIDialog({ ...buttons, componentName: 'a', type: 2, isInCommonuiBv: true });
    press(text);
    expect([shown(), window.sent.map(({ name }) => name)]).toEqual(['', [event, 'commonUIClose']]);
  },
);

test('a room’s dialog shows plain text and closes itself, unless its button’s owner does, and at Escape', async () => {
  const { window, openRoomDialog } = await page();
  const onClick = vi.fn();
  openRoomDialog({ ...buttons, msg: '<b>粗</b>', confirmBtn: { text: '好', onClick } });
  press('好');
  expect(onClick).toHaveBeenCalledOnce();
  expect(shown()).toContain('<b>粗</b>');
  press('不');
  expect([shown(), window.sent]).toEqual(['', []]);

  openRoomDialog({ closeBtn: { text: '离开', onClick } });
  expect(document.activeElement).not.toBe(document.body);
  document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true }));
  expect([shown(), onClick.mock.calls.length]).toEqual(['', 1]);
});

test('a toast runs its dots, fades, and reports half a second later', async () => {
  const { window, showCommonUIToast } = await page();
  showCommonUIToast({
    text: '等',
    loading: true,
    duration: 2200,
    componentName: 'a',
    position: { left: '120px', top: 30 },
  });
  expect(document.querySelector('p')!.style).toMatchObject({
    left: '120px',
    top: '50%',
    transform: 'translate(0, -50%)',
  });
  for (const text of ['等.', '等..', '等...', '等.', '等.']) {
    await window.pass(500);
    expect([shown(), window.sent]).toEqual([text, []]);
  }
  await window.pass(200);
  expect([shown(), window.heard('onCloseClick')]).toEqual(['', [{ componentName: 'a', type: 'Toast' }]]);
});
