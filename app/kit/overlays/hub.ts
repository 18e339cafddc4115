import { OVERLAY_VIEW_LOST } from '@/enum/container';
import type { ExtInfo } from '@/hybrid/sharedIPC/v2/bus';
import { CommonData } from '../classroom/commonData';
import { isLocalClientPage } from '../classroom/environment';
import { executeHostMethod } from '../classroom/kcef';
import { writeError } from '../classroom/log';
import { onEvent } from '../classroom/pageApi';
import { syncStoreAction } from '../classroom/sync';
import { CommonUIContainer, log, start } from './container';
import {
  CommonUIEvent,
  CommonUIProp,
  CommonUIType,
  getCommonUITypeOption,
  H5_COMMON_UI_NEW,
  residencyLists,
} from './names';
import type { EventRules, OverlayReport, OverlayRequest } from './types';

const PAGE_FILE = 'common-ui.html';

type Open = (request: OverlayRequest) => Promise<CommonUIContainer>;

/** Chooses the view for each overlay of a page, and hands what the overlays report to their openers. */
export class CommonUIHub {
  /** Kinds that always come from the school. */
  readonly excludeLocalType: CommonUIType[] = [];
  private readonly commonUITypeOption;
  private multipleResidentInstance?: CommonUIContainer;
  private readonly singleResidentInstance = new Map<string, CommonUIContainer>();
  private singleTransientInstance: CommonUIContainer[] = [];

  constructor(private readonly lists = residencyLists) {
    this.commonUITypeOption = getCommonUITypeOption(lists);
  }

  _start(): this {
    for (const event of Object.values(CommonUIEvent)) {
      try {
        onEvent<OverlayReport | null | undefined>(event, (data, extInfo) =>
          this.route(event, data ?? undefined, extInfo),
        );
      } catch (error) {
        log.error('initalEvent', error);
      }
    }
    onEvent<{ id: number }>(OVERLAY_VIEW_LOST, ({ id }) => this.viewLost(id));
    return this;
  }

  /** Creates the shared resident view before its first use, if the lists have such a view. @offered */
  async preload(request: OverlayRequest): Promise<CommonUIContainer | undefined> {
    const kind = CommonUIType.Preload;
    return this.lists.ResidentMultiple.includes(kind) ? this.open(kind, request) : undefined;
  }

  /** Returns before the view exists, except for the help centre. */
  async open(kind: CommonUIType, request: OverlayRequest): Promise<CommonUIContainer> {
    request.url ||= await this.getUIUrl(kind);
    request.prop = this.getCommonUIProp(kind);
    log.debug('options:', request);
    request.params.componentName = request.name;

    const kept = this.residentOf(request.prop, kind);
    if (!kept) return this.make(kind, request);
    if (kind === CommonUIType.Preload) return kept;
    if (await kept.getStatus()) return this.reuse(kept, kind, request);
    const isShared = request.prop === CommonUIProp.ResidentMultiple;
    log.warn(isShared ? '常驻多业务' : '常驻单业务', kept.name, ', 容器发生意外，不存在, 需要重新创建');
    return this.make(kind, request);
  }

  // @offered: the next ten. The facade calls `open` with the kind.
  readonly dialog: Open = (request) => this.open('Dialog', request);
  readonly toast: Open = (request) => this.open('Toast', request);
  readonly energyShow: Open = (request) => this.open('EnergyShow', request);
  readonly helpCenter: Open = (request) => this.open('HelpCenter', request);
  readonly resultFeedback: Open = (request) => this.open('ResultFeedback', request);
  readonly screenshotAnimation: Open = (request) => this.open('ScreenshotAnimation', request);
  readonly cameraUpload: Open = (request) => this.open('CameraUpload', request);
  readonly singlePraise: Open = (request) => this.open('SinglePraise', request);
  readonly bigSkill: Open = (request) => this.open('BigSkill', request);
  readonly knockblackboard: Open = (request) => this.open('Knockblackboard', request);

  /** Closes the transient overlays; resident views stay. */
  destroyAllUI(): void {
    this.openTransients().forEach(giveCameraBack);
    for (const container of this.singleTransientInstance) start(container.destroy());
  }

  keyCodeReset(): void {
    this.multipleResidentInstance?.component.clear();
  }

  getCommonUIProp(kind: string): CommonUIProp {
    const option = this.commonUITypeOption.get(kind);
    if (!option) writeError('getCommonUIProp has error', kind);
    return option?.prop ?? CommonUIProp.TransientSingle;
  }

  /** Returns the address of the client's own overlay page if there is one, else of the school's. */
  async getUIUrl(kind: CommonUIType): Promise<string | undefined> {
    const isRemote = this.lists.ResidentMultiple.length > 0 || this.excludeLocalType.includes(kind);
    const path = isRemote ? '' : await this.localPath();
    log.info('getUIUrl', path);
    if (path) {
      log.info('use local path =', `${path}/${PAGE_FILE}`);
      return `${path}/${PAGE_FILE}`;
    }
    if (isLocalClientPage()) return `${location.origin}/${PAGE_FILE}`;
    return (CommonData.getEnterRoomConfig?.()?.pageConfig as { commonUi?: string } | undefined)?.commonUi;
  }

  private async localPath(): Promise<string> {
    const resources = (await executeHostMethod('getLocalFEResource')) as
      { sourceTypeName: string; path: string }[] | null;
    log.info('getEV2FEPath = fePaths', resources);
    return resources?.find(({ sourceTypeName }) => sourceTypeName === H5_COMMON_UI_NEW)?.path ?? '';
  }

  private residentOf(prop: CommonUIProp, kind: string): CommonUIContainer | undefined {
    if (prop === CommonUIProp.ResidentMultiple) return this.multipleResidentInstance;
    return prop === CommonUIProp.ResidentSingle ? this.singleResidentInstance.get(kind) : undefined;
  }

  private openTransients = (): CommonUIContainer[] =>
    this.singleTransientInstance.filter(({ isDestoryed }) => !isDestoryed);

  private async make(kind: CommonUIType, request: OverlayRequest): Promise<CommonUIContainer> {
    if (kind === CommonUIType.EnergyShow) {
      const before = this.openTransients().find(({ type }) => type === kind);
      log.info(`handlerEnergyShow id = ${before?.id ?? ''}、name = ${before?.name ?? ''}`);
      if (before) start(before.destroy());
    }
    const container = new CommonUIContainer(kind);
    if (request.prop === CommonUIProp.ResidentMultiple) this.multipleResidentInstance = enter(container, request);
    else if (request.prop === CommonUIProp.ResidentSingle) this.singleResidentInstance.set(kind, container);
    else this.singleTransientInstance = [...this.openTransients(), container];

    const created = container.create(request);
    if (kind === CommonUIType.HelpCenter) {
      await created;
      // The client opens only one. The container that has got it first closes it.
      container.isDestoryed = this.openTransients().some((one) => one !== container && one.id === container.id);
    }
    return container;
  }

  private reuse(container: CommonUIContainer, type: CommonUIType, request: OverlayRequest): CommonUIContainer {
    if (request.prop === CommonUIProp.ResidentMultiple) enter(container, request);
    // The window may have another size by now.
    container.bounding = request.bounding ?? container.bounding;
    start(container.executeCode({ ...request, type }));
    container.setVisible();
    return container;
  }

  private route(event: CommonUIEvent, data: OverlayReport | undefined, extInfo: ExtInfo): void {
    const isClose = event === CommonUIEvent.onCloseClick;
    const hand = (container: CommonUIContainer, rules?: EventRules): void => {
      const rule = rules?.[event];
      if (rule) rule(data, extInfo);
      else if (isClose) start(container.destroy());
    };
    const prop = data?.type ? this.getCommonUIProp(data.type) : CommonUIProp.TransientSingle;
    if (prop === CommonUIProp.TransientSingle) {
      log.debug(
        'uipool',
        this.singleTransientInstance.map(({ id }) => id),
        data,
        extInfo,
      );
      const ofView = this.openTransients().filter(({ id }) => id === extInfo.sourceID);
      // If a newer dialog has taken over the view, the report is only for the newer one.
      const meant = ofView.filter((one) => one.type !== CommonUIType.Dialog || one === ofView.at(-1));
      for (const container of meant) hand(container, container.options?.eventRules);
      return;
    }

    const container = this.residentOf(prop, data!.type!);
    if (!container) return;
    try {
      if (prop === CommonUIProp.ResidentSingle) return hand(container, container.options?.eventRules);
      const component = container.component.get(data!.componentName!);
      if (!component || component.isDestoryed) return;
      // A dialog stays open until its opener's rule closes it.
      if (isClose && data!.type !== CommonUIType.Dialog) component.isDestoryed = true;
      hand(container, component.eventRules);
    } catch (error) {
      writeError(error);
    }
  }

  /** The overlay cannot report its end any more, so this tells its opener and gives the camera back to the class. */
  private viewLost(id: number): void {
    for (const container of this.openTransients().filter((one) => one.id === id)) {
      const { type, name: componentName } = container;
      giveCameraBack(container);
      // For a dialog, a close would count as an answer that the pupil has not given.
      if (type !== CommonUIType.Dialog)
        this.route(
          CommonUIEvent.onCloseClick,
          { componentName, type },
          { sourceID: id, sourceContainer: 'browserView' },
        );
      container.isDestoryed = true;
    }
  }
}

/** The camera overlay does this itself, unless it is closed from outside. */
function giveCameraBack({ type }: CommonUIContainer): void {
  if (type === CommonUIType.CameraUpload) syncStoreAction('setOpenMyCamera', false);
}

/** Notes a component of the shared view, and forgets the closed ones. */
function enter(container: CommonUIContainer, { name, eventRules = {} }: OverlayRequest): CommonUIContainer {
  container.component.set(name, { eventRules, isDestoryed: false });
  for (const [other, { isDestoryed }] of container.component) if (isDestoryed) container.component.delete(other);
  return container;
}
