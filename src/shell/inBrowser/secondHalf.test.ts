import { expect, test, vi } from 'vitest';
import type { PageMessenger } from '../types';
import { dropSecondHalves } from './secondHalf';

test('after a dropped press, keys and scripts still click', () => {
  const listeners = new Map<string, (event: Partial<MouseEvent>) => void>();
  vi.stubGlobal('document', { addEventListener: () => {} });
  vi.stubGlobal('addEventListener', listeners.set.bind(listeners));
  dropSecondHalves({ callSync: () => true, send: () => {} } as unknown as PageMessenger);
  const isDropped = (type: string, detail: number, isTrusted = true): boolean => {
    const stopImmediatePropagation = vi.fn();
    const timeStamp = performance.now();
    listeners.get(type)!({ type, detail, isTrusted, timeStamp, preventDefault: () => {}, stopImmediatePropagation });
    return stopImmediatePropagation.mock.calls.length > 0;
  };
  listeners.get('focus')!({});
  expect([isDropped('pointerdown', 0), isDropped('mousedown', 1), isDropped('click', 1)]).toEqual([true, true, true]);
  expect([isDropped('click', 0), isDropped('click', 0, false), isDropped('mousedown', 1, false)]).not.toContain(true);
});
