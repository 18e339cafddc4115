import { expect, test } from 'vitest';
import { parseArgs } from './classOption';

const url = 'https://a.test/room?lessonId=3&courseId=%34&ai=0&isTeacher=0&x=';
const lesson = { lessonId: '3', courseId: '4' };
const record = (option: object) => JSON.stringify(option);

test.each<[string, args: unknown[], expected: object]>([
  [
    'a record opens a room of the second generation',
    [2, record({ enter: url })],
    { facts: { ...lesson, ai: '0', isTeacher: '0' }, isLocal: false },
  ],
  ['one argument is both', [record({ enter: url })], { requester: record({ enter: url }), option: { enter: url } }],
  [
    'a room into which the client leads is that of its first page',
    [2, record({ initUrl: url, downUrl: 'https://a.test/2', roomUrl: 'https://a.test/3' })],
    { option: { enter: url }, facts: { ...lesson, ai: '0', isTeacher: '0' } },
  ],
  ['an address opens one of the first', [2, url], { option: url, facts: lesson, isLocal: false }],
  ['a film is a lesson on disk', [2, 'file:///a.m3u8?lessonId=3'], { isLocal: true, facts: {} }],
  [
    'so is a record that says so',
    [2, record({ offline: true, url: 'file:///a' })],
    { isLocal: true, facts: {}, option: { enter: '' } },
  ],
  ['"true" is not true', [2, record({ offline: 'true', enter: 'https://a.test/' })], { isLocal: false }],
  ['JSON without a record is an address like any other', [2, '[1]'], { option: '[1]' }],
])('%s', (_, args, expected) => {
  const request = parseArgs(args);
  expect(request).toMatchObject(expected);
  if ('facts' in expected) expect(request.facts).toEqual(expected.facts);
});
