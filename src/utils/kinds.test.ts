import { expect, it } from 'vitest';
import { isAsyncFunction, isEmptyObject, isFunction, isObject, isPromise } from './kinds';

class Thing {}

it.each([
  // value, isObject, isEmptyObject, isFunction, isAsyncFunction, isPromise
  ['a record', { a: 1 }, true, false, false, false, false],
  ['an empty record', {}, true, true, false, false, false],
  ['an instance', new Thing(), true, true, false, false, false],
  ['a list', [], false, undefined, false, false, false],
  ['a date', new Date(), false, undefined, false, false, false],
  ['null', null, false, undefined, false, false, false],
  ['nothing', undefined, false, undefined, false, false, false],
  ['a function', () => {}, false, undefined, true, false, false],
  ['an async function', async () => {}, false, undefined, false, true, false],
  ['a promise', Promise.resolve(), false, undefined, false, false, true],
  ['a thenable', { then: () => {} }, true, false, false, false, true],
])('knows %s', (_name, value, ...answers) => {
  const tests = [isObject, isEmptyObject, isFunction, isAsyncFunction, isPromise];
  expect(tests.map((test) => test(value))).toEqual(answers);
});
