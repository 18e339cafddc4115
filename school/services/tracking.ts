// Usage tracking: the published rules, the log that takes the beacons, and the testers' platform.
import { createHash } from 'node:crypto';
import { hosts } from '../names';
import type { Route } from './route';

const attribute = (et: string, eid: string, name: string) => ({ ty: 2, et, eid, ks: [{ v: 'ext' }, { v: name }] });

/**
 * The home application's first page, under both ids that it can have: its route, and its path with the route as
 * fragment.
 */
const ps = ['/program', '/home#/program'];

/** Records clicks on an entrance, and views of the banner. */
const ruleFile = {
  rules: [
    {
      et: 'click',
      eid: 'entrance',
      ps,
      cds: [],
      fs: [{ fr: attribute('click', 'entrance', 'name'), to: 'entrance' }],
      ln: 'ENTRANCE_CLICK',
      lnc: '入口点击',
      act: 'clk',
    },
    {
      et: 'viewShow',
      eid: 'banner',
      ps,
      cds: [],
      fs: [],
      ln: 'BANNER_VIEW',
      lnc: '轮播图曝光',
      act: 'view',
    },
  ],
};

const md5 = createHash('md5').update(JSON.stringify(ruleFile)).digest('hex');
const rulePath = `/stats/rules/${md5}.json`;

const PIXEL = Buffer.from('R0lGODlhAQABAAAAACH5BAEKAAEALAAAAAABAAEAAAICTAEAOw==', 'base64');

const published = (path: string | RegExp, body: object): Route => ({
  host: hosts.static,
  method: 'GET',
  path,
  answer: () => ({ body }),
});

function tagPoints(body: Buffer): object {
  const { cuid, zpid } = JSON.parse(body.toString()) as { cuid?: unknown; zpid?: unknown };
  if (!cuid || !zpid) return { errNo: 1, errStr: '连接码或项目不存在' };
  return { errNo: 0, data: ruleFile.rules.map(({ ln }) => ({ point_name: ln })) };
}

/** Beacons and reports are not stored. Tests find them in the school's `requests`. */
export const tracking: readonly Route[] = [
  published(/^\/stats\/EncodeSwitch(\.test)?\.json$/, { state: 1 }),
  published(/^\/stats\/[\w-]+(\.test)?\.json$/, {
    data: { fileName: `https://${hosts.static}${rulePath}`, md5, plat: 'vkraAPP', conVersion: '1' },
  }),
  published(rulePath, ruleFile),
  {
    method: 'GET',
    path: /^\/statlogtj\/[\w/]+$/,
    answer: () => ({ body: PIXEL, headers: { 'content-type': 'image/gif', 'cache-control': 'no-store' } }),
  },
  {
    method: 'POST',
    path: '/krv-track/config-center/sdkGetTagPointsByCuid',
    answer: ({ body }) => ({ body: tagPoints(body) }),
  },
  { method: 'POST', path: '/krv-track/config-center/grabBagReportUrl', answer: () => ({ body: { errNo: 0 } }) },
];
