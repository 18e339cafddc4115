import { BrowserViewType } from '@/enum/container';
import { CommonData } from '../classroom/commonData';
import { CrossPageEvent } from '../classroom/events';
import { taggedLog } from '../classroom/log';
import { emitEvent, pageApi } from '../classroom/pageApi';
import {
  ActionName,
  COMMON_UI_RESIDENT_MULTIPLE,
  CommonUIProp,
  CommonUIType,
  onlyShowing,
  residentSingleName,
} from './names';
import type { Bounding, EventRules, OverlayParams, OverlayRequest } from './types';

export const log = taggedLog('[common-ui-hub]');

/** For work that nobody waits for. */
export const start = (work: Promise<unknown>): void => void work.catch(log.error);

/** Writes a value as a literal in a script. Nothing in the value can end the literal. */
const literal = (value: unknown): string =>
  JSON.stringify(value).replace(/[<\u2028\u2029]/g, (sign) => `\\u${sign.charCodeAt(0).toString(16).padStart(4, '0')}`);

/** Returns the script that shows the overlay in its view. If that fails, the script destroys the view. */
function injectScript(id: number, name: string, type: CommonUIType, params: OverlayParams): string {
  const ids = {
    lessonID: CommonData.getLessonId(),
    courseID: CommonData.getCourseId(),
    studentUid: CommonData.getUid(),
  };
  const texts = Object.fromEntries(Object.entries(ids).map(([key, value]) => [key, String(value)]));
  const about = { commonuiname: name, commonuitype: type, ...texts };
  const report = { name: 'GG9_003', hitType: 'Event', action: 'loaded', params: about };
  return `try {
    void window.UIInject(${literal(name)}, ${literal(type)}, ${literal(params)});
  } catch (error) {
    console.log(${literal(`error 打开 common-ui 失败 ${name}`)}, error);
    window.ZI2Dodeve.invokeEmitOn.emit(${literal(ActionName.liveStatlog)}, ${literal(report)});
    void window.ZI2Dodeve.bvManager.destroyBrowserView(${literal({ name, id })});
  }`;
}

/** One overlay view, as the page that has opened it knows it. */
export class CommonUIContainer {
  /** What the shared resident view shows, by component name. */
  readonly component = new Map<string, { eventRules: EventRules; isDestoryed: boolean }>();
  /** The view's id, or 0 without a view. The overlay's events carry it. */
  id = 0;
  name = '';
  url = '';
  bounding: Bounding | undefined = { x: 0, y: 0, width: 0, height: 0 };
  isDestoryed = false;
  prop: CommonUIProp = CommonUIProp.TransientSingle;
  options?: OverlayRequest;
  private retry = 5;
  /** Settles when the view exists or the last attempt has failed. */
  private creation?: Promise<void>;

  constructor(readonly type: CommonUIType) {}

  getName({ prop, name }: Pick<OverlayRequest, 'prop' | 'name'>): string {
    if (prop === CommonUIProp.ResidentMultiple) return COMMON_UI_RESIDENT_MULTIPLE;
    return prop === CommonUIProp.ResidentSingle ? residentSingleName(this.type) : name;
  }

  getBVType = (): BrowserViewType => BrowserViewType.UIBV;
  isResident = (): boolean => this.prop !== CommonUIProp.TransientSingle;
  checkBounding = (bounding?: Bounding): boolean => Object.values(bounding ?? {}).every(Number.isInteger);
  canSetInvisible = (): boolean => [...this.component.values()].every(({ isDestoryed }) => isDestoryed);

  create(options: OverlayRequest): Promise<void> {
    return (this.creation = this.attempt(options).catch(log.error));
  }

  private async attempt(options: OverlayRequest): Promise<void> {
    const { bounding, url, params } = options;
    if (!this.checkBounding(bounding)) return log.info('UIBV_创建参数Bounding有小数');
    // Without a page the view would be empty, and nothing would ever close it.
    if (!url) return log.error(options.name, '创建失败', '没有页面地址');
    this.options = options;
    this.prop = options.prop ?? CommonUIProp.TransientSingle;
    this.name = this.getName(options);
    const type = this.getBVType();
    // Only its opener closes a dialog. All other overlays end by themselves.
    const endsWith = this.type === CommonUIType.Dialog && !this.isResident() ? pageApi.__containerId__ : undefined;
    const reply = await pageApi.bvManager.createBrowserView({
      name: this.name,
      bounding,
      url,
      type,
      bvType: type,
      endsWith,
      isClickedThrough: onlyShowing.includes(this.type),
    });
    if (reply.errNo !== 0) {
      log.error(this.name, '创建失败', reply);
      return this.handlerCreateError(options);
    }
    this.id = reply.data?.id ?? 0;
    this.url = reply.data?.url ?? url;
    this.bounding = reply.data?.bounding;
    start(this.executeCode({ params, bounding: this.bounding }));
  }

  /** The script runs once the view's page has loaded. */
  async executeCode({
    type = this.type,
    params,
    bounding,
  }: Pick<OverlayRequest, 'params' | 'bounding'> & { type?: CommonUIType }): Promise<void> {
    const { id, name } = this;
    let code: string;
    try {
      code = injectScript(id, name, type, Object.assign(params, { bounding }));
    } catch (error) {
      // The data cannot be written as JSON. The view would stay over the class, empty.
      await this.destroy(params.componentName);
      throw error;
    }
    const reply = await pageApi.bvManager.executeJavaScript({ name, id, code });
    log.debug('UIBV_INJECTCode', code);
    // The reply would repeat the whole script, so its `arg` is replaced.
    log.info('executeCode inject', { ...reply, arg: { name, id } });
  }

  /** Takes over the overlay view of this name, if there is one. The class's own views are never taken over. */
  async hasBV({ name }: { name: string }): Promise<boolean> {
    const { errNo, data } = await pageApi.bvManager.getBrowserViewInfo({ name });
    if (errNo !== 0 || data?.type !== BrowserViewType.UIBV) return false;
    Object.assign(this, { id: data.id, url: data.url, name, bounding: this.options?.bounding });
    return true;
  }

  async getStatus(): Promise<boolean> {
    await this.creation;
    return this.id !== 0 && pageApi.bvManager.hasBrowserView({ name: this.name });
  }

  /** Resident views are not destroyed but shrunk, the shared one when its last component has closed. */
  async destroy(componentName?: string): Promise<void> {
    // The id is needed: a view with the same name may belong to somebody else.
    if (!this.id) await this.creation;
    const { id, name, prop } = this;
    if (!this.isResident()) {
      if (id) await pageApi.bvManager.destroyBrowserView({ name, id });
      log.info('暂驻容器销毁 UIBV_Destory', id, name);
      this.isDestoryed = true;
      return;
    }
    const component = componentName === undefined ? undefined : this.component.get(componentName);
    if (component) {
      component.isDestoryed = true;
      emitEvent(CrossPageEvent.commonUIClose, { name, componentName });
    }
    log.info('常驻容器', prop, name, '置底');
    if (this.canSetInvisible()) start(this.setMiniSize());
  }

  async close(componentName?: string): Promise<void> {
    log.info('UIBV_Close', this.id, this.name);
    await this.destroy(componentName);
  }

  async update(fields: { bounding?: Bounding; url?: string }): Promise<void> {
    const { errNo } = await pageApi.bvManager.updateBrowserView({ name: this.name, id: this.id, ...fields });
    if (errNo === 0 && fields.bounding) this.bounding = fields.bounding;
    log.info('UIBV_更新');
  }

  setVisible = (): void => start(this.setDefaultSize());

  async setDefaultSize(): Promise<void> {
    const { id, name, bounding } = this;
    const { errNo } = await pageApi.bvManager.setDefaultSizeBrowserView({ id, name, bounding });
    log.info('恢复大小', name);
    if (errNo === 0) log.info('', name, '大小已恢复');
  }

  async setMiniSize(): Promise<void> {
    const { id, name } = this;
    log.info('最小化', id, name);
    emitEvent(CrossPageEvent.commonUIClose, { name, all: true });
    await pageApi.bvManager.setMiniSizeBrowserView({ id, name });
  }

  /** A transient view with this name may be about to close, so this tries again first. A resident one is taken over. */
  private async handlerCreateError(options: OverlayRequest): Promise<void> {
    if (!this.isResident() && this.retry > 0) {
      log.warn('UIBV创建失败, 重试', --this.retry);
      return this.attempt(options);
    }
    const isThere = await this.hasBV({ name: this.name });
    log.info(this.name, '当前是否已经存在?', isThere);
    if (isThere) {
      this.setVisible();
      return start(this.executeCode({ params: { ...options.params, __reset: true }, bounding: this.bounding }));
    }
    if (this.retry > 0) {
      this.retry--;
      return this.attempt(options);
    }
    log.error(`${this.name} 创建失败, 重试 ${this.retry}次还是失败，退出教室重进吧`);
    if (this.prop === CommonUIProp.ResidentMultiple) emitEvent(CrossPageEvent.classRoomBeforeDestroy);
  }
}
