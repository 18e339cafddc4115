import { serviceHosts } from '@/config';
import type { RuleGroup } from './ruleList';

/** The rules that hold when the school has sent none, and behind those that it has sent. */
export const getLocalRules = (): RuleGroup => ({
  cfg: [
    { domain: serviceHosts.teaching, patterns: ['/frontcourse/', '/liveme/', '/pellamui/', '/liveui/'] },
    { domain: serviceHosts.teaching, patterns: ['/stucenter/', '/discovery/', '/goods/', '/homepage/'] },
  ],
});
