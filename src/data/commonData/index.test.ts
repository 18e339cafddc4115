/*
 * Runs the main process's shared data object against its persistent store and against the port
 * that delivers the look-ups. The port is module state, so the first test must try it while it is
 * still empty.
 */
import { expect, it, vi } from 'vitest';
import { localData } from '../localData';
import { propertyDecorator } from './decorators';
import { commonData, lessonLookups } from './index';

it('lies in the persistent store and reaches the services that start-up hands in', async () => {
  commonData.setDoubleCloudRules([]);
  expect(() => commonData.getDoubleCloudRules()).toThrow('Nobody has filled');
  await expect(commonData.getThemeFileById('conf', 7)).rejects.toThrow('Nobody has filled');
  lessonLookups.fill({ getAllRules: () => ['rule'], getThemePath: vi.fn(), getThemeFileById: async () => 'file' });
  // The stored list is empty here, so this read fetches the rules and also writes them back.
  expect(commonData.getDoubleCloudRules()).toEqual(['rule']);
  expect(localData.get('LocalCommonData_doubleCloudRules')).toEqual(['rule']);
  expect(await commonData.getThemeFileById('conf', 7)).toBe('file');
});

it('can back a property of another class', () => {
  class Page {
    declare lessonName: string;
  }
  propertyDecorator(Page.prototype, 'lessonName');
  new Page().lessonName = 'fractions';
  expect(commonData.getLessonName()).toBe('fractions');
});
