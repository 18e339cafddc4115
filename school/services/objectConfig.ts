/*
 * Looks up the form field `key` in a fixed table and sends the entry stringified inside the body,
 * so clients parse `val` separately. A new object needs only a new table entry. Without a key the
 * answer is errNo 1 with null data.
 */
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
export const objectConfig: readonly Route[] = [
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
