import { Readable } from 'node:stream';
import { gzipSync } from 'node:zlib';
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { studentAppConfig } from '@/config/studentAppConfig';
import { appState } from '@/data/appState';
import { memoryData } from '@/data/memoryData';
import { MemoryKey } from '@/enum/storeKeys';
import { sessionHandle } from '@/host/sessionHandle';
import type { Answer } from '@school/answers';
import { startSchool } from '@school/server';
import { formParts } from '@school/services/form';
import { cookieStore, enrol } from '@test/support/units';
import { readRules, writeRules, getLocalRules } from '../cloudRules/ruleList';
import { request } from '../request/request';
import { loginHolder } from '../transport/login';
import { getcookies, requestFactory } from './requestFactory';
import { httpBase } from './httpBase';
import { netRequest } from './netRequest';
import { urlLibRequest } from './urlLibRequest';

const school = await enrol(await startSchool());
const browser = cookieStore();
const url = school.url('www', '/thing');
const foreign = school.url('elsewhere', '/thing');

loginHolder.fill(sessionHandle);
studentAppConfig._bootstrap();
appState._bootstrap();

/**
 * Stages the answer of `/thing` on whichever host is asked, until the running test ends. A second
 * call in the same test takes precedence over the first.
 */
const answer = (given: Answer) => onTestFinished(school.answer({ path: '/thing' }, given));
const cookieHeader = () => school.requests.at(-1)?.headers.cookie;

beforeEach(() => {
  writeRules([]);
  memoryData.set(MemoryKey.cookie, 'RAVOZO=login');
  browser.cookies = [];
  browser.failure = undefined;
  school.requests.length = 0;
});

it('sends the parameters as query or form and resolves the parsed answer', async () => {
  answer({ status: 500, body: { errNo: 3 } });
  // Names with two underscores steer the client. The Cookie among the headers is there to lose:
  // the login from memory is sent in its place.
  const params = { a: '课 1', __referer: 'https://www.korvani.test/from', __headers: { 'X-One': '1', Cookie: 'no=1' } };
  expect(await requestFactory.get(`${url}?b=2`, params)).toEqual({ errNo: 3 });
  // With `__needres` the promise resolves to the whole response instead of its data alone. The
  // flag still goes out as a field of the form.
  expect(await requestFactory.post(url, { ...params, __needres: true })).toMatchObject({
    status: 500,
    data: { errNo: 3 },
  });
  const [asked, posted] = school.requests;
  expect(asked.query).toMatchObject({ a: '课 1', b: '2' });
  expect(asked.headers).toMatchObject({
    'x-one': '1',
    referer: 'https://www.korvani.test/from',
    cookie: 'RAVOZO=login',
    na__krv_source__: 'pcstudent',
    'user-agent': expect.stringMatching(/appId\/pcstudent$/) as string,
  });
  expect(Object.fromEntries(new URLSearchParams(posted.body.toString()))).toMatchObject({
    a: '课 1',
    __needres: 'true',
  });
});

it('reads JSON behind a byte order mark and many headers, and takes no more of it than it can parse at once', async () => {
  // The header is far longer than the 16 KB that Node.js accepts by default, and `JSON.parse`
  // would fail on the byte order mark.
  answer({ headers: { 'x-long': 'x'.repeat(60_000) }, body: '\ufeff{"errNo":0}' });
  expect(await requestFactory.get(url)).toEqual({ errNo: 0 });
  expect(await (await request(url)).json()).toEqual({ errNo: 0 });
  expect(await netRequest._request(url)).toBe('{"errNo":0}');
  // This is valid JSON, 11 characters and 11 million spaces, so only its size can be the reason
  // for a refusal. Read as text, the same answer is still accepted.
  answer({ body: `{"errNo":0}${' '.repeat(11_000_000)}` });
  await expect(requestFactory.get(url)).rejects.toEqual({});
  await expect((await request(url)).json()).rejects.toThrow(/over limit/);
  expect(await (await request(url)).text()).toHaveLength(11_000_011);
});

// `AbortSignal.timeout` throws for texts and fractions, so a page's value has to become a whole
// number first. "soon" has no number in it and must not stop the request either.
it.each(['5000', 1500.5, 'soon'])('takes the time-out %j of a page', async (timeout) => {
  answer({ body: { errNo: 0 } });
  expect(await requestFactory.post(url, { timeout: timeout as number })).toEqual({ errNo: 0 });
});

it('sends files, and texts never as paths of files', async () => {
  answer({ body: 'plain' });
  const data = { filemame: '/etc/hostname', image: Buffer.from('picture') };
  expect(await requestFactory.post(url, { uploadFile: true, data }, {}, 'text')).toBe('plain');
  expect(formParts(school.requests[0])).toEqual([
    { name: 'filemame', content: Buffer.from('/etc/hostname') },
    { name: 'image', filename: 'image', content: Buffer.from('picture') },
  ]);
  const settings = { stream: true, noDataType: true };
  // With `stream` the data is the body itself and not a set of fields, and `noDataType` leaves the
  // answer as bytes.
  expect(await requestFactory.put(url, { data: Readable.from(['body']) }, settings)).toEqual(Buffer.from('plain'));
  expect(school.requests[1]).toMatchObject({ method: 'PUT', body: Buffer.from('body') });
});

it('sends the body of a DELETE, form or stream', async () => {
  answer({ body: { errNo: 0 } });
  await requestFactory.delete(url, { id: '课' });
  // Node.js does not choose chunked encoding by itself for a DELETE, so a stream of unknown length
  // needs it set, or the school could not tell where the body ends. The next request states its
  // length instead.
  await urlLibRequest._request(url, { method: 'DELETE', body: Readable.from(['a', 'b']) });
  await urlLibRequest._request(url, {
    method: 'DELETE',
    headers: { 'Content-Length': '1' },
    body: Readable.from(['c']),
  });
  expect(school.requests.map(({ method, body }) => `${method} ${body.toString()}`)).toEqual([
    'DELETE id=%E8%AF%BE',
    'DELETE ab',
    'DELETE c',
  ]);
});

it.each<[string, Answer]>([
  ['no JSON', { body: '<html>' }],
  ['a cut one', { body: { a: 1 }, cut: true }],
  ['a wrongly encoded one', { body: 'text', headers: { 'content-encoding': 'br' } }],
  ['one without an end', { body: '{', endless: true }],
  ['none', { drop: true }],
])('rejects with an empty record for %s', async (_kind, given) => {
  answer(given);
  // The short time-out is for the answer without an end. All five failures look the same to the
  // caller, an empty record without a reason.
  await expect(requestFactory.post(url, { timeout: 200 })).rejects.toEqual({});
});

it('waits 20 seconds for an answer, the long request 500', async () => {
  const timeout = vi.spyOn(AbortSignal, 'timeout');
  onTestFinished(() => timeout.mockRestore());
  await requestFactory.get(school.url('www', '/home'), { timeout: 0 }, {}, 'text');
  await urlLibRequest._request(school.url('www', '/home'));
  // The spy lets the real time-out run. A time-out of 0 counts as none given, so the usual 20
  // seconds apply, and each request sets one time-out only.
  expect(timeout.mock.calls).toEqual([[20_000], [500_000]]);
});

it('keeps the cookies of the school, and takes none from others', async () => {
  // The first value contains an equals sign itself, so only the first one separates name and
  // value. Its path is replaced by "/", and the third cookie is refused because its domain does
  // not cover the host that answers.
  const cookies = [
    'RAVOZO=a=b; Path=/deep; Domain=Korvani.test; HttpOnly; SameSite=None',
    'theme=dark',
    'a=1; Domain=other.test',
  ];
  answer({ headers: { 'set-cookie': cookies }, body: {} });
  await requestFactory.get(foreign);
  expect(browser.cookies).toEqual([]);
  expect(cookieHeader()).toBeUndefined();

  await requestFactory.get(url);
  // The request waits for its first cookie only, so the second may be stored a little after the
  // answer is there.
  await expect.poll(() => browser.cookies).toHaveLength(2);
  expect(browser.cookies).toMatchObject([
    { name: 'RAVOZO', value: 'a=b', path: '/', domain: '.korvani.test', httpOnly: true, sameSite: 'None' },
    { name: 'theme', value: 'dark', domain: new URL(url).hostname, secure: true, httpOnly: false },
  ]);
  // A precision of -1 allows a difference of just under 5 seconds.
  expect(browser.cookies[0].expires).toBeCloseTo(Date.now() / 1000 + 311_040_000, -1);

  answer({
    headers: {
      'set-cookie': ['RAVOZO=; Max-Age=0; Domain=korvani.test', 'theme=; expires=Thu, 01 Jan 1970 00:00:00 GMT'],
    },
    body: {},
  });
  await requestFactory.get(url);
  await expect.poll(() => browser.cookies).toEqual([]);

  browser.failure = new Error('no browser');
  answer({ headers: { 'set-cookie': 'a=1' }, body: { fine: true } });
  expect(await requestFactory.get(url)).toEqual({ fine: true });
});

it('keeps the Chinese letters of a cookie, and sends them back', async () => {
  // Headers carry one letter for each byte, so the two Chinese letters travel as six.
  const onWay = Buffer.from('pupil=小明').toString('latin1');
  // With no login in memory, the second request has to take its cookies from the browser, where
  // the first one has put the name.
  memoryData.set(MemoryKey.cookie, '');
  answer({ headers: { 'set-cookie': onWay }, body: {} });
  await requestFactory.get(url);
  expect(browser.cookies).toMatchObject([{ name: 'pupil', value: '小明' }]);
  await requestFactory.get(url);
  expect(cookieHeader()).toBe(onWay);
});

// The last column lists the values of the cookies left in the browser. A renewal reaches all three
// copies, even if it names one host. An end for the domain leaves one copy, an end for one host
// leaves two, and only the former clears the login in memory.
it.each<[what: string, setCookie: string, login: string, inBrowser: string[]]>([
  ['renewed for the whole domain', 'RAVOZO=new; Domain=korvani.test; Path=/', 'RAVOZO=new', ['new', 'new', 'new']],
  ['renewed for one host', 'RAVOZO=new; Path=/', 'RAVOZO=new', ['new', 'new', 'new']],
  ['ended', 'RAVOZO=; Max-Age=0; Domain=korvani.test; Path=/', '', ['login']],
  ['ended where it is for one host', 'RAVOZO=; Max-Age=0; Path=/', 'RAVOZO=login', ['login', 'login']],
  ['set for a foreign domain', 'RAVOZO=new; Domain=velkina.test', 'RAVOZO=login', ['login', 'login', 'login']],
])(
  'a login that an answer has %s is known at once to the client and its pages',
  async (_, setCookie, login, values) => {
    const cookie = { name: 'RAVOZO', value: 'login', path: '/', secure: true, httpOnly: true };
    const domains = ['.korvani.test', new URL(url).hostname, '.velkina.test'];
    browser.cookies = domains.map((domain) => ({ ...cookie, domain }));
    answer({ headers: { 'set-cookie': setCookie }, body: {} });
    await request(url);
    // Nothing is polled here: memory and browser both have to be up to date when the request
    // resolves.
    expect(memoryData.get(MemoryKey.cookie)).toBe(login);
    expect(browser.cookies.map(({ value }) => value)).toEqual(values);
  },
);

it('takes the login over from the browser, for the school only', async () => {
  const cookie = { value: '1', domain: 'www.korvani.test', path: '/', secure: true, httpOnly: true };
  browser.cookies = [
    { ...cookie, name: 'a' },
    { ...cookie, name: 'b' },
    { ...cookie, name: 'c', domain: 'www.elsewhere.test' },
  ];
  memoryData.set(MemoryKey.cookie, '');
  answer({ body: {} });
  await requestFactory.get(foreign);
  expect([cookieHeader(), memoryData.get(MemoryKey.cookie)]).toEqual([undefined, '']);
  await requestFactory.get(url);
  // The text taken over puts the later cookie first, and c is missing because it belongs to
  // another host. It is also kept in memory, which is why it survives the failure of the browser
  // below.
  expect([cookieHeader(), memoryData.get(MemoryKey.cookie)]).toEqual(['b=1; a=1', 'b=1; a=1']);
  browser.failure = new Error('no browser');
  expect(await getcookies()).toBe('b=1; a=1');
});

it('does not wait for a first page to know the login', async () => {
  browser.isStarting = true;
  // The set-up before each test does not reset this flag, so later tests would find a browser that
  // never gets ready.
  onTestFinished(() => void (browser.isStarting = false));
  answer({ headers: { 'set-cookie': ['theme=dark'] }, body: { early: true } });
  memoryData.set(MemoryKey.cookie, '');
  // The items are evaluated in order, so the header is read after the request has finished. With
  // nothing in memory, the request leaves without a login instead of waiting for the browser.
  expect([await requestFactory.get(url), cookieHeader()]).toEqual([{ early: true }, undefined]);
  memoryData.set(MemoryKey.cookie, 'RAVOZO=kept');
  expect([await requestFactory.get(url), cookieHeader()]).toEqual([{ early: true }, 'RAVOZO=kept']);
});

it('finds named services on the main site, where the cloud rules may move them', async () => {
  writeRules([getLocalRules()]);
  onTestFinished(school.answer('/pellamui/switch/upgrade', { body: { errNo: 0 } }));
  expect(await httpBase.getHttpData('update', { v: 1 })).toEqual({ errNo: 0 });
  expect(school.requests[0]).toMatchObject({
    method: 'POST',
    url: 'https://course.korvani.test/pellamui/switch/upgrade',
  });
  expect(readRules()).toHaveLength(1);
});

it('resolves the long request whole, whatever its status, and rejects with the error', async () => {
  answer({ status: 404, headers: { 'content-encoding': 'gzip' }, body: gzipSync('missing') });
  // No kind of data is named, so the unpacked answer stays bytes.
  expect(await urlLibRequest._request(url)).toMatchObject({ status: 404, data: Buffer.from('missing') });
  expect(school.requests[0].headers).toMatchObject({ na__krv_source__: 'pcstudent' });
  answer({ body: 'x', endless: true });
  await expect(urlLibRequest._request(url, { timeout: 100 })).rejects.toThrow('No whole answer within 100 ms');
  // The time-out is still the long one of 500 seconds, so only the lack of progress can end this
  // request.
  await expect(urlLibRequest._request(url, { silence: 100 })).rejects.toThrow('No data for 100 ms');
});

it('rejects the plain text request with what has arrived', async () => {
  answer({ body: 'abcdefgh' });
  expect(await netRequest._request(url)).toBe('abcdefgh');
  answer({ body: 'abcdefgh', cut: true });
  // Of the eight letters four arrive before the cut. The caller is given this text itself, not an
  // error.
  await expect(netRequest._request(url)).rejects.toBe('abcd');
  answer({ body: 'x'.repeat(3 * 1024 ** 2) });
  // 3 MB are more than this client takes, and what it hands back is no longer than 2,000,000
  // letters.
  await expect(netRequest._request(url)).rejects.toMatch(/^x{1,2000000}$/);
  // Nothing has arrived this time, so there is no text to reject with and the error comes through.
  answer({ drop: true });
  await expect(netRequest._request(url, { method: 'POST' })).rejects.toThrow('The server aborted');
});
