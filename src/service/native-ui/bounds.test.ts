import { expect, test } from 'vitest';
import type { DialogRequest, ToastRequest } from '@/enum/clientUI';
import { dialogBounds, toastBounds } from './bounds';

type Area = [number, number];
const wide: Area = [1280, 720];

test.each<[ToastRequest, Area, number[]]>([
  [{ msg: '你好啊' }, wide, [546, 300, 188, 80]],
  [{ msg: 'however long it may be', loading: true }, wide, [580, 277, 120, 126]],
  [{ msg: 'a', position: { top: '20%', left: '10%' } }, [1000, 600], [100, 100, 148, 80]],
  [{ msg: 'a', position: { top: '' } }, wide, [566, -20, 148, 80]],
  [{ msg: 'a'.repeat(100) }, wide, [-10, 300, 1300, 80]],
])('the toast %j', (request, area, [x, y, width, height]) => {
  expect(toastBounds(request, area)).toEqual({ x, y, width, height });
});

test.each([{}, { msg: 'a', position: { top: 20 } }])('%j is no toast', (request) => {
  expect(() => toastBounds(request as ToastRequest, wide)).toThrow();
});

test.each<[DialogRequest, Area, number[]]>([
  [{ mask: false }, wide, [442, 240, 395, 240]],
  [{ mask: false, type: 2 }, wide, [442, 240, 395, 280]],
  [{ mask: false }, [300, 720], [-10, 240, 320, 240]],
  [{ mask: true, type: 2 }, [300, 100], [0, 0, 300, 100]],
])('the dialog %j in %j', (request, area, [x, y, width, height]) => {
  expect(dialogBounds(request, area)).toEqual({ x, y, width, height });
});
