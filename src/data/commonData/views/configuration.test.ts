/*
 * Covers the views that reach beyond the lesson's own entries: the shared record, the cloud's
 * rules, the AI switch and the skins. Each test builds its own lesson and replaces just the
 * services it needs, then looks at the result and at the storage or the calls received.
 */
import { expect, it, vi } from 'vitest';
import type { RuntimeConfig } from '@/config/runtimeTypes';
import { testLesson } from '@test/support/lesson';

it('shares a record between pages', () => {
  const print = vi.spyOn(console, 'log').mockImplementation(() => {});
  const { data, storage } = testLesson();
  const share = (shared: unknown, cover?: boolean) => {
    expect(data.setSharedData(shared, { cover })).toBe(true);
    return data.getSharedData();
  };
  expect(share({ a: 1 }, true)).toEqual({ a: 1 });
  expect(share({ b: 2 })).toEqual({ a: 1, b: 2 });
  // Without `cover`, a text is dropped silently. With it, the text is still refused, but a message
  // is printed.
  expect(share('text')).toEqual({ a: 1, b: 2 });
  expect(print).not.toHaveBeenCalled();
  expect(share('text', true)).toEqual({ a: 1, b: 2 });
  expect(print).toHaveBeenCalledWith('Shared data is not supported ', 'text');
  expect(share([3], true)).toEqual([3]);
  expect(storage.get('SHARED_DATA_CACHE')).toEqual([3]);
});

it('asks the cloud for rules while the stored list is empty', () => {
  const rules = [{ cfg: [] }];
  // The first call finds no rules in the cloud, and later calls do.
  const getAllRules = vi.fn().mockReturnValue(rules).mockReturnValueOnce(undefined);
  const { data } = testLesson({ getAllRules });
  expect(data.getDoubleCloudRules()).toBeUndefined();
  expect(getAllRules).not.toHaveBeenCalled();
  data.setDoubleCloudRules([]);
  // The first read asks in vain and returns the empty list, the second asks again and stores the
  // rules, and the third finds them stored. That makes two calls for three reads.
  expect([1, 2, 3].map(() => data.getDoubleCloudRules())).toEqual([[], rules, rules]);
  expect(getAllRules).toHaveBeenCalledTimes(2);
});

it.each([
  [1, { ENABLE_AI: 1 }, true],
  [1, { ENABLE_AI: false }, false],
  [1, undefined, false],
  [0, { ENABLE_AI: 1 }, false],
])('has AI with the installation at %j and the switches %j: %j', (enable_mixroom_ai, switches, enable) => {
  const runtimeConfig = () => ({ enable_mixroom_ai, mixroom_ai_path: 'ai' }) as RuntimeConfig;
  const { data, storage } = testLesson({ runtimeConfig });
  if (switches) storage.set('GRAY_CONFIG', switches);
  expect(data.getAIConfig()).toEqual({ enable, path: 'ai' });
});

it('looks for the in-room skin unless another is named', () => {
  const getThemePath = vi.fn();
  const { data } = testLesson({ getThemePath });
  data.getThemePathById('7');
  // A source type of 0 counts as not named, so it also leads to 11.
  data.getThemePathById('7', 0);
  data.getThemePathById('7', 12);
  expect(getThemePath.mock.calls).toEqual([
    [11, '7'],
    [11, '7'],
    [12, '7'],
  ]);
});
