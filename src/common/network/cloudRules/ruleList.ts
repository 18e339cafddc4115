import { serviceHosts } from '@/apis';
import { localData } from '@/data/localData';
import { memoryData } from '@/data/memoryData';
import { CloudRulesKey } from '@/enum/net';

/** Names the host for all paths that begin with one of the patterns. */
export interface RuleEntry {
  /** The host, with a port if it is not the usual one. */
  domain: string;
  patterns: string[];
  /** The entry "stream" names the host of the live signals. */
  name?: string;
}

/** The rules from one answer of the rule service, with everything else that the answer contained. */
export interface RuleGroup {
  cfg?: RuleEntry[];
  [other: string]: unknown;
}

/** Returns the stored groups as text. Pages and the live channel read the same text. */
export function readRuleText(): string | undefined {
  const text = memoryData.get(CloudRulesKey.CloudRules) || localData.get(CloudRulesKey.CloudRules);
  return typeof text === 'string' ? text : undefined;
}

export function readRules(): RuleGroup[] | undefined {
  const text = readRuleText();
  return text === undefined ? undefined : (JSON.parse(text) as RuleGroup[]);
}

/** The file may have older rules for some seconds: the next run asks for new ones anyway. */
export function writeRules(groups: RuleGroup[]): void {
  const text = JSON.stringify(groups);
  memoryData.set(CloudRulesKey.CloudRules, text);
  localData.soon(() => localData.set(CloudRulesKey.CloudRules, text));
}

/** The built-in rules. They come after those that the school has sent. */
export const getLocalRules = (): RuleGroup => ({
  cfg: [
    { domain: serviceHosts.teaching, patterns: ['/frontcourse/', '/liveme/', '/pellamui/', '/liveui/'] },
    { domain: serviceHosts.teaching, patterns: ['/stucenter/', '/discovery/', '/goods/', '/homepage/'] },
  ],
});
