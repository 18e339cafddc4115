export * from './apiInfo';
export type { Answer } from './ask';
export { HttpBase, httpBase } from './httpBase';
export { HttpRequest, httpRequest } from './httpRequest';
export { NetRequest, netRequest, type NetOptions } from './netRequest';
export { default as requestFactory, getcookies, type Params, type Settings } from './requestFactory';
export { UrlLibRequest, urlLibRequest, type UrlLibOptions } from './urlLibRequest';
