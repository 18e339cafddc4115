/*
 * Sends one picture as a multipart form with the login cookie, and hands back the status and the
 * answer as unparsed text. The form has to be complete before multipart turns it into headers and
 * a body.
 */
import FormData from 'form-data';
import { urlLibRequest } from '@/common/network/simple/urlLibRequest';
import { loginCookieFor } from '@/common/network/toSchool';
import { apiInfo } from '@/common/network/simple/apiInfo';
import { appendFile, multipart } from '@/common/network/transport/multipart';
import { studentAppConfig } from '@/config/studentAppConfig';

/**
 * Uploads a picture of the pupil's to the school. The page does not get the answer's headers, which may set cookies.
 */
export async function uploadPicture(path: string): Promise<{ status: number; data: string }> {
  const url = new URL(apiInfo.startUpload.url, studentAppConfig._get('appHost'));
  const form = new FormData();
  const image = await appendFile(form, 'image', path);
  try {
    form.append('act', 'picture');
    const { headers, body } = await multipart(form);
    const cookie = await loginCookieFor(url);
    // Without a login cookie the header is left out altogether, not sent empty.
    const options = { method: 'POST', headers: { ...headers, ...(cookie && { cookie }) }, body, timeout: 10_000 };
    const { status, data } = await urlLibRequest._request<string>(url.href, { ...options, dataType: 'text' });
    return { status, data };
  } finally {
    // Runs after a failure as well, so that the picture's source is not left open.
    image?.destroy();
  }
}
