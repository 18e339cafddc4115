// @vitest-environment jsdom
import { expect, test } from 'vitest';
import './common';

// Importing `./common` is enough, since it sets up `window` as it runs.
test('pages get jQuery with events of the mouse wheel, and no GET request is answered from a cache', () => {
  const { $, jQuery } = window as unknown as Record<'$' | 'jQuery', JQueryStatic>;
  expect(jQuery).toBe($);
  const turns: unknown[] = [];
  $(document.body).on('mousewheel', (_event, ...deltas: unknown[]) => void turns.push(deltas));
  document.body.dispatchEvent(new WheelEvent('wheel', { deltaY: 120 }));
  // The handler gets the delta, then its horizontal and vertical parts; a turn downwards is
  // negative.
  expect(turns).toEqual([[-1, 0, -1]]);

  const addresses: string[] = [];
  const beforeSend = (_request: unknown, { url = '' }: JQuery.AjaxSettings): false => {
    addresses.push(url);
    // Returning false cancels the request after jQuery has completed its address, so nothing is
    // sent.
    return false;
  };
  for (const method of ['GET', 'POST']) void $.ajax({ url: '/list', method, beforeSend });
  expect(addresses).toEqual([expect.stringMatching(/^\/list\?_=\d+$/), '/list']);
});
