// Whether there is a newer client. There is none, unless a test makes the school answer with an `offer`.
import { createHash } from 'node:crypto';
import { readFileSync } from 'node:fs';
import type { Answer, SchoolRequest } from '../answers';
import { hosts } from '../names';
import type { Route } from './route';

/** Who has signed an installer: the school (soundly, weakly, or both), somebody else under its name, or nobody. */
export type InstallerName = 'signed' | 'weak' | 'twice' | 'stranger' | 'unsigned';

export const installer = (name: InstallerName): Buffer => readFileSync(`school/installers/${name}.bin`);

/** The certificate of the key with which the school signs its installers. */
export const publisher = (): string => readFileSync('school/installers/publisher.pem', 'utf8');

export const UPGRADE = '/pellamui/switch/upgrade';
export const REPORTED = '/pellamui/switch/reported';
export const INSTALLER = '/installers/korvani.exe';

export function offer(updateInfo: object = {}): Answer {
  const usual = {
    url: `https://${hosts.static}${INSTALLER}`,
    taskId: 31,
    forceUpdate: 0,
    content: '上课更流畅，进入教室更快了-#回放可以下载到电脑里，没有网络也能看-#修复了一些小问题',
  };
  return { body: { errNo: 0, data: { match: 1, updateInfo: { ...usual, ...updateInfo } } } };
}

/** The pages of players ask here. Their query contains the client's version and their token. */
export const PAGE_CHECK = '/noctil/publish/checkappupdate';
export const PAGE_REPORT = '/noctil/publish/updatereport';

/** Offers a newer client to a page of a player. The installer has the same address as in an `offer`. */
export function pageOffer(updateInfo: object = {}): Answer {
  const data = {
    ...{ taskId: '31', apkUrl: `https://${hosts.static}${INSTALLER}`, forceUp: 0 },
    md5: createHash('md5').update(installer('signed')).digest('hex'),
    tipContent: '回放里可以做标记，复习更方便-#答题卡可以收起来，不挡画面了',
    ...updateInfo,
  };
  return { body: { errNo: 0, data } };
}

const isWhole = ({ query }: SchoolRequest): boolean =>
  /^[a-z]{2}\w{32}$/.test(query.token ?? '') && query.os === 'windows' && Number(query.timeStamp) > 0;

export const upgrade: readonly Route[] = [
  {
    method: 'POST',
    path: PAGE_CHECK,
    answer: (request) => (isWhole(request) ? { body: { errNo: 0, data: {} } } : { body: { errNo: 1 } }),
  },
  {
    method: 'POST',
    path: PAGE_REPORT,
    answer: ({ query }) => ({ body: { errNo: Number(!query.taskId || query.upStat !== '1') } }),
  },
  { method: 'POST', path: UPGRADE, answer: () => ({ body: { errNo: 0, data: { match: 0 } } }) },
  { method: 'POST', path: REPORTED, answer: () => ({ body: { errNo: 0 } }) },
  { host: hosts.static, method: 'GET', path: INSTALLER, answer: () => ({ body: installer('signed') }) },
];
