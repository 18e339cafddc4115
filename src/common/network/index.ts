export * from './cloudRules';
export { request, type RequestOptions, type ResponseImpl } from './request';
export * from './session';
export {
  apiInfo,
  getcookies,
  HttpBase,
  httpBase,
  httpRequest,
  netRequest,
  requestFactory,
  urlLibRequest,
} from './simple';
export { SOURCE_KEY, sourceValue } from './sourceKey';
export { statlog } from './statlog';
export { ApmSwitchMatch } from './switches';
