export { checkHost, hasDoubledSlash, replaceDomain } from './address';
export { DoubleCloudCore, doubleCloudCore } from './core';
export type { RuleEntry, RuleGroup } from './ruleList';
