import { localData, memoryData } from '@/data';
import { CloudRulesKey } from '@/enum';

/** Which host serves the paths that begin with one of the patterns. */
export interface RuleEntry {
  /** Host, with its port if it has one of its own. */
  domain: string;
  patterns: string[];
  /** The entry "stream" names the host of the live signals. */
  name?: string;
}

/** Rules as one answer of the rule service brought them; its other members are kept. */
export interface RuleGroup {
  cfg?: RuleEntry[];
  [other: string]: unknown;
}

/** The stored groups as text. Pages and the live channel read the same text. */
export function readRuleText(): string | undefined {
  const text = memoryData.get(CloudRulesKey.CloudRules) || localData.get(CloudRulesKey.CloudRules);
  return typeof text === 'string' ? text : undefined;
}

export function readRules(): RuleGroup[] | undefined {
  const text = readRuleText();
  return text === undefined ? undefined : (JSON.parse(text) as RuleGroup[]);
}

export function writeRules(groups: RuleGroup[]): void {
  const text = JSON.stringify(groups);
  memoryData.set(CloudRulesKey.CloudRules, text);
  localData.set(CloudRulesKey.CloudRules, text);
}
