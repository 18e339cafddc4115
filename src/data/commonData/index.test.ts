import { expect, it, vi } from 'vitest';
import { localData } from '../localData';
import { propertyDecorator } from './decorators';
import { commonData, connectCommonData } from './index';

it('lies in the persistent store and reaches the services that start-up hands in', async () => {
  commonData.setDoubleCloudRules([]);
  expect(() => commonData.getDoubleCloudRules()).toThrow('not connected');
  await expect(commonData.getThemeFileById('conf', 7)).rejects.toThrow('not connected');
  connectCommonData({ getAllRules: () => ['rule'], getThemePath: vi.fn(), getThemeFileById: async () => 'file' });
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
