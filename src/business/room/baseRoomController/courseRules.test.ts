/*
 * Checks how the queue of rule fetches deals with a service that refuses, fails, hangs or ignores
 * quick repeats. A fake source notes which addresses reached an answer and whose rules are in
 * force. The clock is fake too, so the tests step through the waiting times.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { sleep } from '@/utils/timer';
import { CourseRules } from './courseRules';

const [a, b] = ['https://a.test/', 'https://b.test/'];

beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'performance'] }));
afterEach(() => void vi.useRealTimers());

/** Answers as the school does, and nothing to who asks twice within 200 ms. */
function rulesWith(answers: Record<string, boolean | Error> = {}) {
  const asked: string[] = [];
  // Lies far enough back that the first question, at 0 ms, does not count as a repeat.
  let latest = -1000;
  const source = {
    inForce: '',
    async getCourseRules(options: unknown) {
      const [, address] = options as [string, string];
      if (performance.now() - latest < 200) return undefined;
      latest = performance.now();
      asked.push(address);
      const answer = answers[address] ?? true;
      if (answer instanceof Error) throw answer;
      if (answer) source.inForce = address;
      return answer;
    },
    // `areOf` wants more than two entries, so three mean that a class has its rules and two that
    // it has none.
    getAllRules: () => (source.inForce ? [{}, {}, {}] : [{}, {}]),
  };
  return { rules: new CourseRules(source), asked, source };
}

test('two questions in a moment both get an answer, and the last one stays in force', async () => {
  const { rules, asked, source } = rulesWith();
  // The second call shares the waiting fetch of the first. The question for `b` gets nothing at 0
  // ms and is put again at 200 ms.
  const answers = Promise.all([rules.fetch(a), rules.fetch(a), rules.fetch(b)]);
  await vi.advanceTimersByTimeAsync(1000);
  expect(await answers).toEqual([true, true, true]);
  expect([asked, source.inForce]).toEqual([[a, b], b]);
});

test('rules that have gone with a room are fetched again', async () => {
  const { rules, asked, source } = rulesWith();
  await rules.fetch(a);
  source.inForce = '';
  const again = rules.fetch(a);
  await vi.advanceTimersByTimeAsync(1000);
  expect([await again, asked, source.inForce]).toEqual([true, [a, a], a]);
});

test('only a refusal is a no, and nobody is held up', async () => {
  const { rules } = rulesWith({ [a]: false, [b]: new Error('no network') });
  // `b` gets nothing at 0 ms, fails at 200 and again at 400, which lets the pupil in. `c` is
  // answered at 600.
  const answers = Promise.all([rules.fetch(a), rules.fetch(b), rules.fetch('https://c.test/')]);
  await vi.advanceTimersByTimeAsync(1000);
  expect(await answers).toEqual([false, true, true]);
});

test('a lost answer is asked for once more, but not if the pupil has waited for it', async () => {
  const { rules, asked, source } = rulesWith();
  const service = vi.spyOn(source, 'getCourseRules').mockRejectedValueOnce(new Error('lost'));
  const answer = rules.fetch(a);
  await vi.advanceTimersByTimeAsync(1000);
  expect([await answer, asked, source.inForce]).toEqual([true, [a], a]);

  // This failure comes after 5000 ms, beyond the patience of 1000 ms, so there is no second try.
  service.mockClear().mockImplementation(() => sleep(5000).then(() => Promise.reject(new Error('silent'))));
  const late = rules.fetch(b);
  await vi.advanceTimersByTimeAsync(5000);
  expect([await late, source.inForce]).toEqual([true, a]);
  expect(service).toHaveBeenCalledOnce();
});

test('who asks again and again while the service hangs waits for one more try, not for one each', async () => {
  const source = { getCourseRules: vi.fn(() => sleep(20_000).then(() => false)), getAllRules: () => [] };
  const rules = new CourseRules(source);
  const answers: boolean[] = [];
  for (let clicks = 0; clicks < 5; clicks++) {
    void rules.fetch(a).then((answer) => answers.push(answer));
    await vi.advanceTimersByTimeAsync(1000);
  }
  // The first fetch takes from 0 to 20 s. The clicks at 1 to 4 s share the second, which ends at
  // 40 s, and the clock now goes from 5 to 41 s.
  await vi.advanceTimersByTimeAsync(36_000);
  expect(answers).toEqual([false, false, false, false, false]);
  expect(source.getCourseRules).toHaveBeenCalledTimes(2);
});
