import { IGNORE_CLOUD_MATCH } from '@/utils/constants';
import { runtimeConfig } from '@/config/runtimeConfig';
import { securely } from '@/config/schoolHosts';
import { host, type PageRequest, type RequestDecision, type ResourceType } from '@/shell';
import { HttpLog } from '@/logger';
import { coursewareFolders, HttpServer, LOOPBACK } from '@/service/localServer';
import { print } from '@/utils/print';
import { removeURLIgnoreArg } from '@/utils/urlMarks';
import { LocalLoadManager } from '../../localLoadManager';
import { checkHost, doubleCloudCore, hasDoubledSlash } from '../cloudRules/core';
import { readRuleText } from '../cloudRules/ruleList';
import { SOURCE_KEY, sourceValue } from '../toSchool';
import { appHostAddress, asRequested, isFile, sourceOf, withSource } from './addresses';
import { builtInPlayer } from './builtInPlayer';
import { CacheRecovery } from './cacheRecovery';
import { lighten } from './heavyCookies';

/** A step that may redirect a request. If it returns nothing, the redirect of the steps before it stays. */
type Step = (request: PageRequest, redirect: string | undefined) => string | undefined | Promise<string | undefined>;

/** The types of the files in front-end packages. For the pages that use this list, fonts had no type of their own. */
const assets: readonly ResourceType[] = ['stylesheet', 'script', 'image', 'font', 'other'];
const pagesAndData: readonly ResourceType[] = ['xhr', 'mainFrame', 'subFrame'];

/** Anybody can write a query into a link to the home page. So only the path leads to files of this machine. */
const pathOf = (url: string): string => url.split(/[?#]/, 1)[0];

/** Decides where every request of every page goes, and tells the school's servers which client it comes from. */
export class SessionBase {
  private static instance: SessionBase | undefined;

  /** Text in the path of an address that stands for a folder of the local file server. */
  readonly localPathMap: Readonly<Record<string, string>> = {
    ...coursewareFolders,
    cocos_local_resource: '/Cocos/',
    cocos_local_fe_resource: '/Cocosfe/cocos-animation/',
  };
  defaultip = '';
  /** Addresses that the cloud rules leave alone, or have already moved. */
  private readonly hasReplaces = new Set<string>();
  /** Addresses in which doubled slashes have been corrected. */
  private readonly hasChecks = new Set<string>();
  /** The rules for which `hasReplaces` is valid. */
  private rules: string | undefined;
  private readonly recovery = new CacheRecovery();
  private readonly steps: readonly Step[];

  constructor(private readonly modules = () => LocalLoadManager.getInstance()) {
    this.steps = [
      (request) => this.localToOnline(request),
      (request) => this.localCourseware(request),
      async (request, redirect) => (await this.localStaticsMatch(request)) || this.cloudHost(request, redirect),
      ({ url }) => (url.includes(IGNORE_CLOUD_MATCH) ? removeURLIgnoreArg(url) : undefined),
      ({ url }, redirect) => this.singleSlash(url, redirect),
    ];
  }

  static getInstance(): SessionBase {
    return (this.instance ??= new SessionBase());
  }

  getDefaultIP(): void {
    this.defaultip = LOOPBACK;
    print(`[获取本机IP]: 【${this.defaultip}】`);
  }

  /** Call this once, before the first page loads. */
  initIntercept(): void {
    host.session.onRequest((request) => this.decide(request));
    host.session.on('redirected', ({ url }) => HttpLog.info(`[requestIntercept] - 请求即将重定向 - [${url}]`));
    host.session.on('completed', ({ url, type, id, referrer, status }) => {
      const line = `[requestIntercept] - 请求完成 - [${url} ${type}, id=${id} referrer= {${referrer}}] - [${status}]`;
      if (status < 400) HttpLog.info(line);
      else HttpLog.warn(line);
    });
    host.session.on('failed', (failure) => {
      const { url, error, type, fromCache } = failure;
      HttpLog.info(`[requestIntercept] - 请求发生错误 - [${url}] - 错误信息 - [${error} --- ${type} --- ${fromCache}]`);
      void this.recovery.handle(failure);
    });
  }

  /** New rules may move an address that the old ones have left alone or moved elsewhere. */
  private followRules(): void {
    const rules = readRuleText();
    if (rules === this.rules) return;
    this.rules = rules;
    if (this.hasReplaces.size > 0) this.clearReplacedURL();
  }

  clearReplacedURL(): void {
    print('清除双云替换缓存的 url', [...this.hasReplaces]);
    this.hasReplaces.clear();
  }

  private async decide(request: PageRequest): Promise<RequestDecision> {
    const player = await builtInPlayer(request);
    if (player) return { respond: player };
    this.followRules();
    let redirect: string | undefined;
    for (const step of this.steps) {
      try {
        redirect = (await step(request, redirect)) ?? redirect;
      } catch (error) {
        // The request still gets an answer: the other steps decide where it goes.
        HttpLog.error(`[requestIntercept] - [${request.url}]`, error);
      }
    }
    const target = securely(redirect ? asRequested(redirect) : request.url);
    // A redirect to the same address would never end.
    if (target === request.url) return this.withHeaders(await lighten(request));
    return { redirect: target };
  }

  private withHeaders(request: PageRequest): RequestDecision {
    const { headers } = request;
    const present = headers[SOURCE_KEY];
    if (present !== undefined && present !== sourceValue) this.warn('Header', present);
    return present === undefined ? { headers: { ...headers, [SOURCE_KEY]: sourceValue } } : undefined;
  }

  private warn(where: 'Header' | 'Query', found: string): void {
    HttpLog.warn(
      `[requestIntercept] - ${where} 中携带流量特征 Key 与端内不一致 - [FE: ${found} | 端内：${sourceValue}]`,
    );
  }

  private localToOnline({ url, type, id, referrer }: PageRequest): string | undefined {
    const target = appHostAddress(url, runtimeConfig.appHost);
    if (target) print(`[needredirect] - [${url}${type}, id=${id} referrer= {${referrer}}]`);
    return target;
  }

  private async localCourseware({ url, referrer }: PageRequest): Promise<string | undefined> {
    if (!this.defaultip) this.getDefaultIP();
    if (!this.urlMatch(url)) {
      const path = HttpServer.pathIn(url, referrer);
      return path === undefined ? undefined : HttpServer.addressOf(path);
    }
    print('本地资源映射', url);
    const { reg, target } = this.getRegAndTarget(url);
    return HttpServer.addressOf(url.replace(reg, target));
  }

  /**
   * Finds the first marker that the path contains. Returns a pattern for everything up to its last occurrence there, and
   * the folder that takes the place of that part.
   */
  getRegAndTarget(url: string): { reg: RegExp; target: string } {
    const path = pathOf(url);
    const [marker, target] = Object.entries(this.localPathMap).find(([text]) => path.includes(text)) ?? ['', ''];
    return { reg: new RegExp(`^[^?#]*${marker}`), target };
  }

  urlMatch(url: string): boolean {
    if (this.defaultip && url.includes(this.defaultip)) return false;
    const path = pathOf(url);
    return Object.keys(this.localPathMap).some((marker) => path.includes(marker));
  }

  isAssets = ({ type }: Pick<PageRequest, 'type'>): boolean => assets.includes(type);

  /** Returns the copy on disk of a front-end module's file, or "" if there is none. */
  private async localStaticsMatch(request: PageRequest): Promise<string> {
    const modules = this.modules();
    return modules.prefixMatch(request.url) && this.isAssets(request) ? modules.urlReplace(request.url) : '';
  }

  private cloudHost(request: PageRequest, redirect: string | undefined): string | undefined {
    if (!this.checkDetail(request)) return undefined;
    const url = redirect ?? request.url;
    // A file on this machine has no host that could be replaced.
    if (host.session.isLocal(url)) return undefined;
    const source = sourceOf(url);
    if (source !== undefined && source !== sourceValue) this.warn('Query', source);
    const address = source === undefined ? withSource(url) : url;
    const moved = this.hasReplaces.has(address) ? undefined : doubleCloudCore._replaceRules(address);
    if (moved) this.hasReplaces.add(asRequested(moved));
    return moved;
  }

  /** Whether the cloud rules may move the request. */
  checkDetail({ url, type }: Pick<PageRequest, 'url' | 'type'>): boolean {
    if (this.hasReplaces.has(url)) return false;
    if (url.includes(IGNORE_CLOUD_MATCH)) {
      this.hasReplaces.add(asRequested(removeURLIgnoreArg(url)));
      return false;
    }
    return pagesAndData.includes(type) || (type === 'other' && !isFile(url));
  }

  private singleSlash(url: string, redirect: string | undefined): string | undefined {
    if (!hasDoubledSlash(url)) return undefined;
    const address = redirect ?? url;
    if (this.hasChecks.has(address)) return undefined;
    const checked = checkHost(address);
    if (checked) this.hasChecks.add(asRequested(checked));
    return checked;
  }
}

export const sessionBase = SessionBase.getInstance();
