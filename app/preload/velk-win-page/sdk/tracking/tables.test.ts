// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { kernelOf, networkOf, platformOf, systemVersionOf } from './deviceFacts';
import { isTargetInViewport } from './elements';
import { desensitizeCol, encryptCol, recEncode } from './masking';
import { pageIdOf } from './PageTracker';
import { compare } from './rules';

test.each([
  ['5', 'n', 'eq', 5, true],
  ['5', 'n', 'eq', '5', false],
  [5, undefined, 'neq', '5', true],
  [5, 's', 'eq', '5', true],
  ['10', undefined, 'lt', '9', true],
  ['10', undefined, 'gt', 9, true],
  ['x', 'n', 'gt', 0, false],
  ['abc', 's', 'lk', 'a', true],
  [['ab'], undefined, 'lk', 'a', false],
  [['ab'], undefined, 'lk', 'ab', true],
  [0, undefined, 'ex', '', true],
  ['', undefined, 'ex', '', false],
  ['', 'n', 'ex', '', true],
  ['a', 's', 'constructor', 'a', false],
])('%j as %s %s %j is %s', (value, t, operator, v, holds) => {
  expect(compare(value, { t, v }, operator)).toBe(holds);
});

test.each([
  [' 13800138000 ', true],
  [19912345678, true],
  ['15412345678', false],
  ['138001380001', false],
  ['a.b-c@mail.example.cn', true],
  ['a@mail', false],
  ['11010519491231002x', true],
  ['110105194912310021', false],
  ['110105190002290025', false],
  ['110105209912310020', false],
  ['110105491231002', true],
  ['110105491331002', false],
])('%j names a person: %s', (value, does) => {
  expect(desensitizeCol(value)).toBe(does ? '***' : value);
});

test('a record is encoded wherever a number may hide, and is otherwise left as it is', () => {
  const [phone, card] = ['13800138000', '11010519491231002X'];
  // The expected form of the digit "1", whose character code is 49.
  const one = String(49n ** 7n % 35_124_173n).replace(/\d/g, (digit) => 'qWeRtYuIoP'[Number(digit)]);
  const scrambled = encryptCol(phone);
  expect(scrambled).toMatch(new RegExp(`^${one}(_[A-Za-z]+){10}$`));
  const kept = { text: ' 你好 ', t: 1766762400000, json: '{ "id": 12345678901234567890 }', none: null };
  expect(
    recEncode({ phone, number: Number(phone), list: [{ card }], inner: JSON.stringify({ phone }), ...kept }),
  ).toEqual({
    phone: scrambled,
    number: scrambled,
    list: [{ card: '***' }],
    inner: JSON.stringify({ phone: scrambled }),
    ...kept,
  });
});

test.each([
  ['我的电话是13800138000，谢谢', '我的电话是PHONE，谢谢'],
  ['/bind?phone=+8613800138000&card=11010519491231002x', '/bind?phone=+86PHONE&card=***'],
  ['{"13800138000":"妈妈 13800138000"}', '{"PHONE":"妈妈 PHONE"}'],
  ['{"card":"","n":110105194912310038}', '{"card":"","n":***}'],
  ['ab13800138000cdef 0.13800138000 1380013800012', 'ab13800138000cdef 0.13800138000 1380013800012'],
])('the text %s leaves as %s', (text, encoded) => {
  expect(recEncode(text)).toBe(encoded.replaceAll('PHONE', encryptCol('13800138000')));
});

test.each([
  ['Mozilla/5.0 (Windows NT 6.1; WOW64) Chrome/87.0 Safari/537.36 s_kyform_vc/1', 'windows 6_64bit chrome_87 others'],
  ['Mozilla/5.0 (iPhone; CPU iPhone OS 16_4 like Mac OS X) Safari/604.1 NetType/WIFI', 'iphone 16.4 safari_604 wifi'],
  ['Mozilla/5.0 (Linux; Android 9.1) Chrome/70.0 Edge/18.1 NetType/3gnet', 'android 9.1 edge_18 3g'],
  ['Mozilla/5.0 (X11; Linux; rv:120.0) Firefox/121.0', 'others other firefox_121 others'],
])('the facts of %s', (agent, facts) => {
  expect([platformOf, systemVersionOf, kernelOf, networkOf].map((fact) => fact(agent)).join(' ')).toBe(facts);
});

test.each([
  ['/app', '#/x', '', '/a', '/app#/a'],
  ['/app', '#/x', '', undefined, '/app#/'],
  ['/app', '', '', '/a', '/a'],
  ['/cache/course/detail-ab12cd34-hycache.html', '', 'Android', undefined, '/cache/course/detail.html'],
  ['/cache/course/detail-ab12cd34-hycache.html', '', 'iPhone', undefined, '/static/hy/course/detail.html'],
])('the page id of %s%s', (pathname, hash, agent, path, id) => {
  expect(pageIdOf({ pathname, hash }, agent, path)).toBe(id);
});

test.each([
  [0, 0, 10, true],
  [-9, -9, 10, true],
  [-10, 0, 10, false],
  [0, innerHeight, 10, false],
  [5, 5, 0, false],
])('a square at %i, %i of size %i is in sight: %s', (left, top, size, is) => {
  expect(isTargetInViewport({ left, top, right: left + size, bottom: top + size, width: size, height: size })).toBe(is);
});
