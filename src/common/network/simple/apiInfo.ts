import { DELIVERY, MANAGEMENT, STATIC_STORE, UPLOAD } from '@/apis';

/** A host with this name in it belongs to the school's test environment. */
export const TEST_DOMAIN = 'tallyhelm';

export type Method = 'get' | 'post' | 'put' | 'delete';

export interface Endpoint {
  method: Method;
  /** An address, or a path on the school's main site. */
  url: string;
}

/** The services that callers can request by name. */
export const apiInfo = {
  routeMap: { method: 'get', url: `${STATIC_STORE}/static/galvor/route/skyform.json` },
  routeMapV2: { method: 'get', url: `${DELIVERY}/static/galvor/route/skyform_v2.json` },
  uploadpic: { method: 'post', url: '/stuinclass/na/interact/uploadpic' },
  hybridCache: { method: 'get', url: `${DELIVERY}/static/galvor/route/skyform_v2.json` },
  logUpload: { method: 'post', url: UPLOAD },
  startUpload: { method: 'post', url: '/elearning/student/upload' },
  fileUpload: { method: 'post', url: '/icourse/openoraltest/uploadfile' },
  update: { method: 'post', url: '/pellamui/switch/upgrade' },
  updateReport: { method: 'post', url: '/pellamui/switch/reported' },
  crashDataUrl: { method: 'get', url: `${MANAGEMENT}/livemonitor/api/crashlog` },
} as const satisfies Record<string, Endpoint>;

export type ApiName = keyof typeof apiInfo;

// @offered: all that follows.

export const routeMap = 'routeMap';
export const routeMapV2 = 'routeMapV2';
export const uploadpic = 'uploadpic';
export const hybridCache = 'hybridCache';
export const logUpload = 'logUpload';
export const startUpload = 'startUpload';
export const fileUpload = 'fileUpload';
export const update = 'update';
export const updateReport = 'updateReport';
export const crashDataUrl = 'crashDataUrl';
