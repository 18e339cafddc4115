export { checkHost, hasDoubledSlash, replaceDomain } from './address';
export { getLocalRules } from './builtIn';
export { DoubleCloudCore, doubleCloudCore } from './core';
export type { CourseOptions } from './requests';
export { readRuleText, type RuleEntry, type RuleGroup } from './ruleList';
export { DoubleCloudRules, doubleCloud } from './store';
