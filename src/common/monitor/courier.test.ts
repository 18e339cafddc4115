import { afterEach, expect, test, vi } from 'vitest';
import { startSchool } from '@school/server';
import { BATCH_PATH } from '@school/services/records';
import { BATCH } from '@/apis';
import { secrets, secretsInRequest } from '@test/support/secrets';
import { enrol } from '@test/support/units';
import { Courier, MOST_UNDER_WAY, MOST_WAITING } from './courier';

vi.unmock('./courier');

const school = await enrol(await startSchool());
afterEach(() => void vi.useRealTimers());

test('a record is masked, except for times and ids that look like phone numbers', async () => {
  const { token, cookie } = secrets;
  const plain = { t: '17983101234', uid: '13900001111' };
  await new Courier().post(BATCH, { ...plain, url: `/room?token=${token}`, more: { cookie }, note: '13800002222' });
  const sent = school.requests[0];
  expect(secretsInRequest(sent)).toEqual([]);
  expect(JSON.parse(sent.body.toString())).toMatchObject({ ...plain, note: '***' });
});

test('a record for the school comes over https, also where its address is written with http', async () => {
  school.requests.length = 0;
  await new Courier().post(BATCH.replace('https:', 'http:'), {});
  expect(school.requests[0].url).toBe(BATCH);
});

test('a record whose connection breaks is lost, not sent again', async () => {
  const courier = new Courier();
  await courier.post(BATCH, {});
  school.requests.length = 0;
  const restore = school.answer(BATCH_PATH, { drop: true });
  await expect(courier.post(BATCH, { n: 1 })).rejects.toThrow('aborted');
  restore();
  expect(school.requests).toHaveLength(1);
});

test('a service that hangs holds a bounded number of records, and gets the latest when it is back', async () => {
  vi.useFakeTimers();
  let isBack = false;
  const carried: string[] = [];
  const courier = new Courier(({ body }, signal) => {
    carried.push(body);
    return isBack ? Promise.resolve() : new Promise((_, fail) => (signal.onabort = () => fail(new Error('ended'))));
  });
  let lost = 0;
  for (let n = 0; n < 3000; n++) courier.post(BATCH, { n }).catch(() => lost++);
  await vi.advanceTimersByTimeAsync(11_000);
  expect([carried.length, lost]).toEqual([MOST_UNDER_WAY, 3000 - MOST_UNDER_WAY - MOST_WAITING]);
  isBack = true;
  await courier.post(BATCH, { n: 'last' });
  expect(carried.slice(-2)).toEqual(['{"n":2999}', '{"n":"last"}']);
});
