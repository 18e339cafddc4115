import { mkdir, writeFile } from 'node:fs/promises';
import { dirname } from 'node:path';
import { httpBase } from '@/common/network/simple/httpBase';
import { uploadFileToServer } from '@/common/network/session/uploadFileToServer';
import { folderFor, pagePath } from '@/common/system/file/pagePaths';
import { givenPath } from '@/common/system/file/guard';
import { decodePicture, pictureOf } from '@/common/application/pageTools/screenshot';
import { HttpLog, IpcLog } from '@/logger';
import { removeFile } from '@/shell/system/disk';
import { errorJson } from '@/utils/errors';
import { presentPicture } from '../../plugins/pictures';
import { uploadPicture } from '../../uploadPicture';
import type { HandlersV1 } from '../types';
import { getListenerWindow } from '../commonMethods';

const punctuation = /[`~!@#$^&*()=|{}';,[\].<>/?]/g;

/** Cleans the folder of a path, but not the file's name. */
const cleanPath = (path: string): string => path.replace(/^.*[\\/]/s, () => `${folderFor(path, punctuation)}/`);

const UPLOADED_NAME = 'uploadPhotoToCDN.jpg';
const NO_ANSWER = { errorN0: 2, mes: '上传接口报错' };

/** Screenshots, pictures and other files of pages. */
export const pictureHandlers = {
  async ScreenShot(event, [fromid, [path, ...sides]]) {
    const [left, top, right, bottom] = sides.map((side) => Math.max(0, Number(side) || 0));
    const { page } = getListenerWindow(event, fromid);
    const rect = { x: left, y: top, width: right - left, height: bottom - top };
    const screenShotPath = cleanPath(path);
    let data: string | null = null;
    try {
      const picture = await page.capture({ rect, type: 'jpeg', quality: 100 });
      await mkdir(dirname(givenPath(screenShotPath)), { recursive: true });
      await writeFile(screenShotPath, picture);
      data = picture.toString('base64');
    } catch (error) {
      IpcLog.error('ScreenShot', errorJson(error));
    }
    event.reply('RetScreenShot', { isScreenShotSuccess: data === null ? 1 : 0, data, screenShotPath });
  },

  async savePic(event, [, [picture, path]]) {
    try {
      await writeFile(pagePath(path), pictureOf(picture));
      event.reply('RetSavePic', { isSaveSuccess: 0, errMsg: '' });
    } catch (error) {
      event.reply('RetSavePic', { isSaveSuccess: 1, errMsg: (error as Error).message });
    }
  },

  async DeletePic(event, [, [path]]) {
    await removeFile(await presentPicture(path));
    event.reply('RetDeletePic', { isDeleteSuccess: 0 });
  },

  async uploadPhotoToCDN(event, [, [picture]]) {
    // The school expects this spelling.
    const data = { filemame: UPLOADED_NAME, image: decodePicture(picture) };
    const answer: unknown = await httpBase.getHttpData('uploadpic', { data, uploadFile: true });
    event.reply('RetUploadPhotoToCDN', { strResponse: JSON.stringify(answer || NO_ANSWER) });
  },

  async StartUpload(event, [, [path]]) {
    const sent = presentPicture(path).then(uploadPicture);
    const strResponse = await sent.then(
      ({ data }) => data,
      (error: unknown) => {
        HttpLog.error('图片上传失败', errorJson(error));
        return undefined;
      },
    );
    event.reply('RetUpload', { name: 'RetUpload', ...(strResponse && { strResponse }) });
  },

  async UploadFile(event, [, [path, fileType]]) {
    event.reply('RetUploadFile', {
      strResponse: await uploadFileToServer(pagePath(path), typeof fileType === 'string' ? fileType : ''),
    });
  },
} satisfies Partial<HandlersV1>;
