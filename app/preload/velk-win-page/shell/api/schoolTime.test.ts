import { expect, it, vi } from 'vitest';
import { learnSchoolTime, schoolTime } from './schoolTime';

it('follows the school’s clock, but no answer that was on its way while the computer slept', () => {
  vi.useFakeTimers({ now: new Date('2026-05-03T12:00Z') });
  const answer = (date: string, askedAt = schoolTime()) => {
    learnSchoolTime(date, askedAt);
    return new Date(schoolTime()).toISOString().slice(11, 16);
  };
  expect(answer('Sun, 03 May 2026 19:00:00 GMT', 0)).toBe('19:00');
  const askedAt = schoolTime();
  vi.setSystemTime('2026-05-03T12:30Z');
  expect(answer('Sun, 03 May 2026 19:00:00 GMT', askedAt)).toBe('19:30');
  expect(answer('Sun, 03 May 2026 19:29:00 GMT')).toBe('19:29');
  vi.useRealTimers();
});
