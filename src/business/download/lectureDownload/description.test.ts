import { expect, test } from 'vitest';
import { dataSplitByTid, formatOriginResource } from './description';

const list = Array.from({ length: 40 }, (_, index) => ({ tid: 100 + index }));

test.each([
  [20, 100, [0, 8], 8],
  [20, 110, [10, 18], 18],
  [20, 135, [32, 40], 40],
  [20, 999, [0, 8], 8],
  [4, undefined, [0, 2], 2],
  [0, 110, [0, 0], 0],
  [undefined, 110, [0, 0], 0],
  [250, 110, [0, 40], 40],
])('%s percent from tid %s', (volume, tid, main, idleFrom) => {
  expect(dataSplitByTid(list, tid, volume)).toEqual({ mainList: list.slice(...main), idleList: list.slice(idleFrom) });
});

test('the older format is used if there is no list, and only for the entry with exactly that id', () => {
  const entry = {
    resourceId: 7,
    sourceList: [],
    uiConfig: { data: { md5: 'u', url: 'ui', cdnUrlList: ['m'] } },
    lbkSignal: { md5: 's', url: 'signal', resourceSize: 3 },
    lbkCourseware: [{ digest: 'c', sourceType: 81, upgrade: 1, pkgName: 'p' }],
  };
  expect(formatOriginResource({ resource: [entry], curResourceId: 7 })).toEqual({
    curResourceId: '7',
    sourceList: [
      { digest: 'u', url: 'ui', cdnUrlList: ['m'], sourceType: 9, resourceSize: 0 },
      { digest: 's', url: 'signal', cdnUrlList: [], sourceType: 10, resourceSize: 3 },
      { digest: 'c', sourceType: 81 },
    ],
  });
  expect(formatOriginResource({ resource: [entry], curResourceId: '7' }).sourceList).toEqual([]);
});
