// Indexes a rule file by page and event type, and checks the conditions of its rules.
import { entryOf } from './DataPoolManager';
import { debugConsole } from './DebugConsole';
import { type Condition, DataType, type RuleTarget, type TrackRule } from './types';

export interface Watched {
  /** The elements whose events are recorded, because rules react to them or read them. */
  ids: Set<string>;
  rules: Map<string, TrackRule[]>;
}

export type RuleIndex = Map<string, Map<string, Watched>>;

type Dependency = [type: string | undefined, id: string | undefined];

function dependenciesOf(rule: TrackRule): Dependency[] {
  const read = (target: RuleTarget | undefined): Dependency[] => {
    if (!target) debugConsole.error('a target of this rule cannot be read', rule);
    if (target?.ty === DataType.Network) return ['reqStart', 'reqSucc', 'reqFail'].map((type) => [type, target.u]);
    return target?.ty === DataType.Event ? [[target.et, target.eid]] : [];
  };
  return [
    [rule.et, rule.eid],
    ...rule.cds.flatMap((one) => read(one?.tar)),
    ...rule.fs.flatMap((one) => read(one?.fr)),
  ];
}

/** Throws if a list is missing in the file. */
export function preprocessRules({ rules }: { rules: TrackRule[] }): RuleIndex {
  const index: RuleIndex = new Map();
  const watched = (page: string, type: string): Watched => {
    const ofPage = entryOf(index, page, () => new Map<string, Watched>());
    return entryOf(ofPage, type, () => ({ ids: new Set(), rules: new Map() }));
  };
  rules.forEach((rule) => {
    const dependencies = dependenciesOf(rule);
    rule.ps.forEach((page) => {
      entryOf(watched(page, rule.et).rules, rule.eid, () => []).push(rule);
      for (const [type, id] of dependencies) if (type && id) watched(page, type).ids.add(id);
    });
  });
  return index;
}

/** The values may have any type. "gt" and "lt" compare them as JavaScript does. */
const operators: Record<string, (value: string, wanted: string) => boolean> = {
  eq: (value, wanted) => value === wanted,
  neq: (value, wanted) => value !== wanted,
  gt: (value, wanted) => value > wanted,
  lt: (value, wanted) => value < wanted,
  lk: (value, wanted) => (Array.isArray(value) ? value : String(value)).includes(wanted),
  ex: (value) => (value ?? '') !== '',
};

export function compare(read: unknown, spec: Condition['s'], operator: string): boolean {
  const value = spec?.t === 'n' ? Number(read) : spec?.t === 's' ? String(read) : read;
  return Object.hasOwn(operators, operator) && operators[operator](value as string, spec?.v as string);
}
