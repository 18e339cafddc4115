import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import { APP_USER_LOCAL_TEMP_PATH, STATIC_PATH } from '@/config/paths';
import { host } from '@/shell';
import { startForPage } from '../../machine';
import type { HandlersV1 } from '../types';

/** Folders that pages ask for, and files and addresses that they open. */
export const placeHandlers = {
  'GetAppDataTemDirectory ': (event) =>
    event.reply('RetGetAppDataTemDirectory', { name: 'RetGetAppDataTemDirectory', path: host.app.path('appData') }),

  async GetAppDataTempDirectory(event) {
    const path = await mkdir(APP_USER_LOCAL_TEMP_PATH, { recursive: true }).then(
      () => APP_USER_LOCAL_TEMP_PATH,
      () => '',
    );
    event.reply('RetAppDataTempDirectory', { path });
  },

  /** Returns an address, since pages play the file. */
  GetTestAudioFile: (event) =>
    event.reply('RetTestAudioFile', { file: host.session.fileUrl(join(STATIC_PATH, 'assets/test.mp3')) }),

  Explorer: ({ sender }, [, target]) => startForPage(sender, 'open', target),

  async OpenUrl(event, [, [target]]) {
    event.reply('RetOpenUrl', { isOpenUrlSuccess: true });
    await startForPage(event.sender, 'show', target);
  },
} satisfies Partial<HandlersV1>;
