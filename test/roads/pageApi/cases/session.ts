/*
 * Lists the calls around signing in and out, entering lessons, cloud rules, updates and the page's
 * saved values. Where a call has no reply to hear, its case looks for a trace instead: a line in
 * the log, a cookie, a request at the school or a file.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { expect } from 'vitest';
import { localFolder } from '@test/support/home';
import type { Cases, Surroundings } from './types';

const lesson = JSON.stringify({ lessonId: 1, courseId: 2 });

const cookies = ({ client, page }: Surroundings): Promise<unknown> => client.run(page, 'document.cookie');

export const sessionCases = {
  Login: [
    {
      args: ['13800001111', 42, 'cookie-of-42'],
      hears: ['SystemInfo', expect.objectContaining({ versionCode: '500', fromid: expect.any(Number) as number })],
      shows: async ({ client }) =>
        expect(await client.do('store', { get: 'appInfo' })).toMatchObject({ uid: 42, tel: '13800001111' }),
    },
  ],
  LogOut: [
    {
      // Without a cookie to begin with, the check below would pass even if nothing were removed.
      given: ({ client, page }) => client.run(page, 'document.cookie = "RAVOZO=x; domain=korvani.test"'),
      shows: (around) => expect.poll(() => cookies(around)).not.toContain('RAVOZO'),
    },
  ],
  // The client refuses the room, since the caller's window is already open.
  GoClassRoom: [{ args: ['https://course.korvani.test/room'], logs: '被拒绝的教室地址' }],
  IsGoClassRoom: [{ logs: 'IsGoClassRoom' }],
  GetCourseInfo: [{ args: [lesson], logs: /updateUser.*"ld":"1".*"cd":"2"/ }],
  GetCourseCloudReqCtrl: [
    { args: [lesson], hears: ['RetCourseCloudReqCtrl', { errNo: 0, errMsg: '', name: 'RetCourseCloudReqCtrl' }] },
  ],
  RefreshCloudRules: [
    {
      async given({ school }) {
        // The client ignores a request that comes too soon after the last one.
        await pause(600);
        // Forgets earlier requests, so that `waitFor` below can only find one that this call has
        // caused.
        school.requests.length = 0;
      },
      shows: ({ school }) => school.waitFor({ path: '/tevconf/cloud/frontreqctrl' }),
    },
  ],
  NeedUpdate: [{ logs: 'NeedUpdate' }],
  startUpdate: [{ hears: ['UpdateDir', { PATH: expect.stringMatching(/[/\\]korvaniUpdate\.exe$/) as string }] }],
  endUpdate: [{ logs: 'the installer is not opened' }],
  krvLocalStorage: [
    {
      args: [[{ key: 'name', val: '小明 "</script>' }]],
      shows: ({ client }) => {
        const file = join(localFolder(client), 'cache/krvLocalStorage.json');
        // The file holds the whole list of arguments, hence the two arrays. The quote and the
        // closing tag in the value must come through unchanged.
        return expect
          .poll(() => JSON.parse(readFileSync(file, 'utf8')) as unknown)
          .toEqual([[{ key: 'name', val: '小明 "</script>' }]]);
      },
    },
  ],
} satisfies Cases;
