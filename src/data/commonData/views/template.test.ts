/*
 * Checks how a course template is split into its configurations and what the getters answer when
 * entries are absent or malformed. The tests pass a template to `setStudentTplConf` and then read
 * the result back, so they cover the path from JSON text to value.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { testLesson } from '@test/support/lesson';

beforeEach(() => vi.spyOn(console, 'log').mockImplementation(() => {}));

const missing = { name: '字段不存在-x', valid: 0, value: {} };
const interactConf = (entries: unknown) => ({ interactConf: JSON.stringify(entries) });

it('takes the teaching type from the interaction configuration in the template', () => {
  const { data } = testLesson();
  // The value is JSON text inside JSON text: it is parsed once with the whole configuration and
  // again when the entry is read.
  data.setStudentTplConf(interactConf({ teach_type: { name: 't', valid: 1, value: '{"teachType":2}' } }));
  expect(data.getTeachingType()).toBe(2);
  // The next lesson's template does not have this entry, so the configuration stays.
  data.setStudentTplConf({ selfDomain: 1 });
  expect(data.getTeachingType()).toBe(2);
  // Text that does not parse still counts as an entry, so it empties the configuration, unlike the
  // absent entry above.
  data.setStudentTplConf({ interactConf: 'no JSON' });
  expect([data.getTeachingType(), data.getInteractConfAll(), data.getInteractConf('x')]).toEqual([
    undefined,
    {},
    missing,
  ]);
});

it.each([
  ['a JSON text', '{"a":1}', { a: 1 }],
  ['a number', 5, 5],
  ['false', false, false],
  ['another text', 'abc', {}],
  ['a record', { a: 1 }, {}],
  ['nothing', undefined, {}],
])('reads %s as the value of an interaction', (_name, value, read) => {
  const { data } = testLesson();
  data.setStudentTplConf(interactConf({ x: { name: 'n', valid: 1, value } }));
  expect(data.getInteractConf('x')).toEqual({ name: 'n', valid: 1, value: read });
});

it.each([undefined, null, 'text', [1]])('lives without a template: %j', (template) => {
  const { data } = testLesson();
  data.setStudentTplConf(template);
  expect(data.getStudentTplConf('interactConf')).toBeUndefined();
  expect(data.getInteractConf('x')).toEqual(missing);
  expect(data.getStyleConfValue('net_config')).toEqual({});
});

it('returns entries of the style configuration', () => {
  const { data } = testLesson();
  data.setStudentTplConf({ styleConf: '{"net_config":{"type":1}}' });
  // `toString` is a name that objects inherit, and it must not pass for an entry.
  expect([data.getStyleConfValue('net_config'), data.getStyleConfValue('toString')]).toEqual([{ type: 1 }, {}]);
});
