/*
 * Sends one local file as a multipart form, with the browser's cookies if there are any. The form
 * is filled first, `multipart` turns it into headers and a body, and `ask` sends these and reads
 * the answer as text. Errors in these steps are logged and thrown on to the caller.
 */
import type { Readable } from 'node:stream';
import FormData from 'form-data';
import { runtimeConfig } from '@/config/runtimeConfig';
import { UPLOAD_FILE_TOKEN } from '@/config/coreConfig';
import { HttpLog } from '@/logger';
import { errorJson } from '@/utils/errors';
import { ask, PAGE_SILENCE } from '../simple/ask';
import { apiInfo } from '../simple/apiInfo';
import { appendFile, multipart } from '../transport/multipart';
import { getCookies } from './sessionCookies';

const TIMEOUT = 500_000;

/** Sends a local file to the school's main site. Returns the text of the answer, whatever its status. */
export async function uploadFileToServer(filePath: string, fileType: string): Promise<string> {
  const { host, origin } = new URL(runtimeConfig.appHost);
  const path = apiInfo.fileUpload.url;
  let file: Readable | undefined;
  try {
    const form = new FormData();
    form.append('fileType', fileType);
    form.append('fileToken', UPLOAD_FILE_TOKEN);
    form.append('filename', 'file');
    const cookie = await getCookies();
    file = await appendFile(form, 'file', filePath);
    const { headers, body } = await multipart(form);
    const answer = await ask(origin + path, {
      method: 'POST',
      headers: { ...headers, ...(cookie && { cookie }) },
      body,
      timeout: TIMEOUT,
      silence: PAGE_SILENCE,
      dataType: 'text',
    });
    return answer.data as string;
  } catch (error) {
    HttpLog.error(`上传文件到服务错误, host:${host}, path:${path}, 错误详情:${errorJson(error)}`);
    throw error;
  } finally {
    // A request that breaks off leaves the stream half read, and its file would stay open. There
    // is no stream if opening it has failed.
    file?.destroy();
  }
}
