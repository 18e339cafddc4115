// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { createApp, nextTick } from 'vue';
import DayTables from './DayTables.vue';
import { type CrashRecord, tally } from './tally';

const crash = (uid: string, version: string, log_id = 'a_electron', source = 'win_stu'): CrashRecord => ({
  uid,
  version,
  log_id,
  source,
  t: '08:00',
});

test('users count from their first released version on, and equal totals list numbers first', () => {
  const ids = ['b', '20', '__proto__', '007', '3', '4294967295'];
  const ofDeveloper = ['dev1', '9.3_580', 'dev2'].map((version) => crash('2', version));
  const day = tally([...ids.map((id) => crash(id, '9.3.0_580')), ...ofDeveloper, crash('9', 'dev1')]);
  // User 9 has just a developer version and is missing. With equal totals, 3 and 20 come first in
  // numeric order, and the rest keep their order of arrival: 007 has leading zeros, and 4294967295
  // is one above the largest array index.
  expect(day.users.map(({ key }) => key)).toEqual(['2', '3', '20', 'b', '__proto__', '007', '4294967295']);
  // The crash with dev1 precedes the first release and is not counted; dev2 follows it and is.
  expect(day.users[0]).toMatchObject({ total: 2, version: 'dev2' });
  expect(day.versionList).toEqual(['9.3.0', 'dev1', '9.3_580', 'dev2']);
});

test('the tables show shares and text as text, and the filter changes the list of users alone', async () => {
  const records = [crash('1', '9.3.0'), crash('1', '9.3.0', 'ppapi'), crash('<i>2', '9.3.0'), crash('3', '9.4.0')];
  const day = tally([...records, crash('4', '1.0.0', '', 'ios'), crash('4', '1.0.0', '', 'ios')]);
  const page = document.createElement('div');
  createApp(DayTables, { day, date: '03月05日' }).mount(page);
  const shown = () => page.textContent.replace(/\s/g, '');
  // One of six crashes that day is 16.7%, and one of three with version 9.3.0 is 33%.
  expect(shown()).toContain('19.3.03crash数：1当天占比：16.7%版本占比：33%crash数：2当天占比：33.3%版本占比：67%');
  expect(shown()).toMatch(/PV:6UV:3.*共3ppapi数量：1electron数量：3.*<i>2/);
  // Setting the value from code fires no event, so the change is dispatched by hand.
  Object.assign(page.querySelector('select')!, { value: '9.4.0' }).dispatchEvent(new Event('change'));
  await nextTick();
  expect(shown()).toMatch(/PV:6UV:3.*共1ppapi数量：0electron数量：1.*时间1319.4.00108:00$/);
});
