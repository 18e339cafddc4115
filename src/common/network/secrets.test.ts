// Sends marked secrets down every road of the main process's clients, then looks for them where they must not be.
import { mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { gzipSync } from 'node:zlib';
import { beforeAll, expect, it } from 'vitest';
import { APP_LOG_PATH } from '@/config/paths';
import { isSchool } from '@/config/schoolHosts';
import { localData } from '@/data/localData';
import { memoryData } from '@/data/memoryData';
import { MemoryKey } from '@/enum/storeKeys';
import { HttpLog } from '@/logger';
import setUpLogging from '@/logger/setup';
import { loggerHelper } from '@/service/logUpload';
import { time } from '@/service/time';
import { to } from '@/utils/pending';
import type { Answer } from '@school/answers';
import { startSchool } from '@school/server';
import { secrets, secretsBelow, secretsIn, secretsInRequest } from '@test/support/secrets';
import { cookieStore, enrol } from '@test/support/units';
import { ApmSwitchMatch } from './switches/apmSwitchMatch';
import { doubleCloud } from './cloudRules/store';
import { getCookies, sessionCookies } from './session/sessionCookies';
import { httpBase } from './simple/httpBase';
import { netRequest } from './simple/netRequest';
import { request } from './request/request';
import { requestFactory } from './simple/requestFactory';
import { statlog } from './statlog';
import { uploadFileToServer } from './session/uploadFileToServer';
import { urlLibRequest } from './simple/urlLibRequest';

const school = await enrol(await startSchool());
const browser = cookieStore();
const { cookie, token, password } = secrets;
/**
 * The token sits in the query here, so the address itself is secret and has to be hidden wherever
 * a client logs it. The foreign address holds none, so a secret that arrives there was brought by
 * a client or a redirect.
 */
const ours = school.url('www', `/login?token=${token}`);
const foreign = school.url('elsewhere', '/any');
const headers = { authorization: `Bearer ${token}`, 'x-token': token };

beforeAll(async () => {
  setUpLogging();
  loggerHelper._removeLogFileList();
  // The login lies in two places, here and in the browser's store, because `getCookies` reads the
  // browser first and falls back to this text.
  memoryData.set(MemoryKey.cookie, `RAVOZO=${cookie};__tips__=1`);
  memoryData.set(MemoryKey.UID, 42);
  localData.set('appInfo', { uid: 42, token });
  await sessionCookies.set({ url: school.url('www'), name: 'RAVOZO', value: cookie, httpOnly: true });
  await loggerHelper._bootstrap();
});

it('finds what is hidden', () => {
  // The gzip stream starts at byte 8, after the form line, and plain text follows its end. The
  // search therefore has to unpack from the middle of a buffer and still read what comes behind
  // it.
  const packed = Buffer.concat([Buffer.from('--form\r\n'), gzipSync(`a ${token}`), Buffer.from(`x${password}`)]);
  expect(secretsIn(packed)).toEqual(['password', 'token']);
  // Base64 turns three bytes into four letters. The two bytes in front shift the cookie within its
  // groups, so its letters differ from those of the cookie encoded alone.
  expect(secretsIn(Buffer.from(`ab${cookie}c`).toString('base64'))).toEqual(['cookie']);
});

/**
 * Makes one round through the clients. Outcomes are dropped, since with most of the answers below
 * calls are bound to fail, and a failure must not keep the later clients from running.
 */
async function useEveryClient(): Promise<void> {
  const body = JSON.stringify({ password, token });
  for (const target of [ours, foreign]) {
    await to(request(target, { headers: target === ours ? headers : {} }));
    // The foreign host is handed this cookie too. The round passes only if `requestFactory` leaves
    // a caller's Cookie header out.
    await to(requestFactory.get(target, { __headers: { Cookie: `a=${cookie}` } }));
    await to(urlLibRequest._request(target));
    await to(netRequest._request(target));
  }
  await to(request(ours, { method: 'POST', headers, body }));
  await to(requestFactory.post(ours, { password, token, __headers: headers, data: { password } }));
  await to(requestFactory.post(ours, { uploadFile: true, data: { password } }));
  await to(urlLibRequest._request(ours, { method: 'POST', headers, data: { password, token } }));
  await to(httpBase.getHttpData('update', { token }));
  await statlog({ token, password });
  const file = join(mkdtempSync(join(tmpdir(), 'secret-')), 'file');
  writeFileSync(file, body);
  await to(uploadFileToServer(file, 'text'));
  await doubleCloud.initLocalRules();
  await doubleCloud.getCourseRules({ lessonId: 1, courseId: 2 });
  await ApmSwitchMatch.init();
  await ApmSwitchMatch.handleGetGlobalConfig();
  await getCookies();
  void time._bootstrap();
}

// A hundred requests, most over a connection of their own: a busy machine takes its time.
const limits = { timeout: 30_000 };

it('keeps the secrets of the pupil at the school, out of logs and uploads', limits, async () => {
  // The school answers with secrets, leads its guests away, and fails.
  const answers: Answer[] = [
    { headers: { 'set-cookie': `RAVOZO=${cookie}; HttpOnly` }, body: { token, data: { cookie: `RAVOZO=${cookie}` } } },
    { status: 302, headers: { location: foreign } },
    { status: 400, body: `token=${token}&password=${password}` },
    { drop: true },
  ];
  // One round for each answer. It replaces only what `/login` says, so the upload, the statistics
  // and the cloud rules keep their usual answers.
  for (const answer of answers) {
    const undo = school.answer({ path: '/login' }, answer);
    await useEveryClient();
    undo();
  }
  HttpLog.info('the last line');
  await loggerHelper._action();
  const upload = await school.waitFor('/uploader/v1/upload');
  // Without the log of the clients in it, an upload free of secrets would prove nothing.
  expect(upload.body.includes('http.log')).toBe(true);

  const strangers = school.requests.filter(({ host }) => !isSchool(`https://${host}`));
  // Four clients call the foreign address in each of four rounds, which makes 16 calls before any
  // redirect is followed. The bound keeps the next check from passing on an empty list.
  expect(strangers.length).toBeGreaterThan(12);
  // Each find becomes a text with its kind and address, so a failure shows what went where.
  expect(strangers.flatMap((one) => secretsInRequest(one).map((kind) => `${kind} to ${one.url}`))).toEqual([]);
  expect(secretsInRequest(upload)).toEqual([]);
  expect(secretsBelow(APP_LOG_PATH)).toEqual({});

  // The search would have found them: they were on their way.
  const friends = school.requests.filter(({ host }) => isSchool(`https://${host}`));
  expect(new Set(friends.flatMap(secretsInRequest))).toEqual(new Set(['cookie', 'token', 'password']));
  // The first answer renews RAVOZO for the same host, so the cookie from the set-up is replaced
  // and one is left, not two.
  expect(browser.cookies).toMatchObject([{ name: 'RAVOZO', value: cookie }]);
});
