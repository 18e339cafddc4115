import type { RuleEntry, RuleGroup } from './ruleList';

/**
 * All rules, prepared so that a match takes as long with ten rules as with ten thousand. A pattern matches all paths
 * that begin with it. If several rules match, the first in the list wins.
 */
export class RuleIndex {
  private readonly first = new Map<string, { entry: RuleEntry; position: number }>();
  private readonly lengths: readonly number[];
  /** What is wrong with the list. Only the rules before the fault are used. */
  readonly fault?: Error;

  constructor(groups: readonly RuleGroup[]) {
    try {
      this.add(groups);
    } catch (error) {
      this.fault = error as Error;
    }
    this.lengths = [...new Set([...this.first.keys()].map((pattern) => pattern.length))];
  }

  private add(groups: readonly RuleGroup[]): void {
    let position = 0;
    for (const group of groups) {
      for (const entry of group.cfg ?? []) {
        position++;
        if (!Array.isArray(entry.patterns)) throw new Error(`a rule without patterns: ${JSON.stringify(entry)}`);
        for (const pattern of entry.patterns) {
          if (!this.first.has(pattern)) this.first.set(pattern, { entry, position });
        }
      }
    }
  }

  /** Returns the first rule that has a pattern with which the path begins. */
  matchPath(path: string): RuleEntry | undefined {
    let best: { entry: RuleEntry; position: number } | undefined;
    for (const length of this.lengths) {
      if (length > path.length) continue;
      const found = this.first.get(path.slice(0, length));
      if (found && (!best || found.position < best.position)) best = found;
    }
    return best?.entry;
  }

  /** Returns the first rule that has exactly this pattern. */
  matchPattern(pattern: string): RuleEntry | undefined {
    return this.first.get(pattern)?.entry;
  }
}
