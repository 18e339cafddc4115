import { DoubleCloudLog } from '@/logger';
import { getDomain } from '@/utils/url';
import { RuleIndex } from './ruleIndex';
import { readRuleText, type RuleEntry, type RuleGroup } from './ruleList';

/**
 * Returns the parsed address, with one slash at the beginning of its path where there were two. Returns nothing for an
 * empty address, and throws for one that cannot be parsed.
 */
export function checkHost(url: string): string | undefined {
  if (!url) {
    DoubleCloudLog.info('checkHost 地址为空');
    return undefined;
  }
  const { href, origin, pathname, search, hash } = new URL(url);
  if (!/^https?:/.test(url)) return href;
  return origin + pathname.replace(/^\/\//, '/') + search + hash;
}

/** Returns whether an address has a second "//" behind that of its scheme. */
export const hasDoubledSlash = (url: string): boolean => url.includes('http') && url.split('//').length > 2;

/** Returns the address on another host. */
export function replaceDomain(url: string, domain: string): string {
  const host = getDomain(url);
  const at = host ? url.indexOf(host, url.indexOf('//') + 2) : -1;
  return (at < 0 ? url : url.slice(0, at) + domain.trim() + url.slice(at + host.length)).trim();
}

/** Returns the path and query that rules look at. They end where the query contains another address. */
function pathOf(url: string): string {
  const part = url.split('//', 2)[1];
  if (part === undefined) throw new Error(`no host in ${url}`);
  const slash = part.indexOf('/');
  return slash < 0 ? '' : part.slice(slash);
}

/** Applies the cloud rules to single addresses: every client and every request of a page asks here. */
export class DoubleCloudCore {
  private static instance: DoubleCloudCore | undefined;
  private known?: { text: string; index: RuleIndex };

  constructor(private readonly ruleText: () => string | undefined = readRuleText) {}

  static getInstance(): DoubleCloudCore {
    return (this.instance ??= new DoubleCloudCore());
  }

  /** Returns the address on the host that the first matching rule names, or nothing if no rule matches. */
  _replaceRules(url: string): string | undefined {
    try {
      const address = checkHost(url) ?? '';
      const path = pathOf(address);
      // A local file has no host that a rule could replace.
      if (!getDomain(address)) return undefined;
      const index = this.index();
      const entry = index.matchPath(path);
      if (entry) return replaceDomain(address, entry.domain);
      if (index.fault) throw index.fault;
    } catch (error) {
      DoubleCloudLog.error('Domain替换_异常_', error);
    }
    return undefined;
  }

  /** Returns the first rule that lists the text as a pattern, or an empty record if there is none. */
  _matchHost(text: string): RuleEntry | Record<string, never> {
    try {
      return this.index().matchPattern(text) ?? {};
    } catch {
      return {};
    }
  }

  /** Made anew only when the rules have changed. */
  private index(): RuleIndex {
    const text = this.ruleText();
    if (text === undefined) throw new Error('no cloud rules');
    if (this.known?.text !== text) this.known = { text, index: new RuleIndex(JSON.parse(text) as RuleGroup[]) };
    return this.known.index;
  }
}

export const doubleCloudCore = DoubleCloudCore.getInstance();
