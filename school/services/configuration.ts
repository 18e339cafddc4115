// What clients ask about their configuration: objects, switches and rules for hosts.
import { hosts } from '../names';
import { formFields } from './form';
import type { Route } from './route';

const objects: Readonly<Record<string, unknown>> = {
  ZuzevOzOptimizeConfig: { cosCpy: 1, preDownload: 1, classStep: 0 },
  ClassProgressPerformance: { hit: 0, list: [] },
  pcStudentGlobalConfig: {
    pcskyform: { talvik: { open: true, modules: [], uid: [] }, nsock: { uid: [] } },
  },
};

/** Configuration objects, each as JSON text in the answer. */
const objectConfig: readonly Route[] = [
  {
    method: 'POST',
    path: '/sarrow/object/get',
    answer(request) {
      const { key = '' } = formFields(request);
      if (!(key in objects)) return { body: { errNo: 1, errMsg: 'no such object', data: null } };
      return { body: { errNo: 0, data: { val: JSON.stringify(objects[key]) } } };
    },
  },
];

/** Switches that are on for everybody, with their values. All others are off. */
const on: Readonly<Record<string, string>> = { PC_ZUZEVOZ_OPTIMIZE: '1', PC_OFFLINE_RESOURCES: '1' };

/** Which features a pupil's client has. */
const switches: readonly Route[] = [
  {
    method: 'POST',
    path: '/pellamui/switch/match',
    answer(request) {
      const keys = JSON.parse(formFields(request).switchKeys ?? '[]') as string[];
      const entries = keys.map(
        (key) => [key, key in on ? { match: 1, val: on[key] } : { match: 0, val: '0' }] as const,
      );
      return { body: { errNo: 0, data: Object.fromEntries(entries) } };
    },
  },
];

/** Which host serves which paths, before class and in a class. */
const cloudRules: readonly Route[] = [
  {
    method: 'GET',
    path: '/tevconf/cloud/frontreqctrl',
    answer: () => ({
      body: {
        errNo: 0,
        data: { cfg: [{ domain: hosts.course, patterns: ['/liveui/', '/liveme/', '/frontcourse/'], name: 'course' }] },
      },
    }),
  },
  {
    method: 'GET',
    path: '/tevconf/cloud/reqctrl',
    answer: () => ({
      body: {
        errNo: 0,
        data: {
          cfg: [
            { domain: hosts.course, patterns: ['/liveui/', '/classroom/'], name: 'class' },
            { domain: hosts.api, patterns: ['/streammediamsgstore', '/streammedias3'], name: 'stream' },
          ],
        },
      },
    }),
  },
];

export const configuration: readonly Route[] = [...cloudRules, ...objectConfig, ...switches];
