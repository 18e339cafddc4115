import { ref, shallowRef, watch } from 'vue';
import { CrossPageEvent } from '@kit/classroom/events';
import { taggedLog } from '@kit/classroom/log';
import { pageApi, useEvent } from '@kit/classroom/pageApi';
import { classroomStore } from '@kit/classroom/store/classroomStore';
import type { Bounding } from '@kit/overlays/types';
import { useListener } from '@kit/scope';
import { type HandlerClose, useOverlay } from '../useOverlay';
import { type EnergyGroupRecord, EnergyRecords, type GroupEnergy } from './records';

export interface EnergyData {
  /** The pupil's own group. */
  groupId?: number;
  data?: { groupInfo?: GroupEnergy[]; isFinish?: number };
}

export interface BoardOption {
  /** The name of the view. */
  name?: string;
  bounding?: Bounding;
  componentName?: string;
  energyData?: EnergyData;
}

const log = taggedLog('[common-ui] [EnergyShow]');

const GAINS_MS = 3000;
const SLIDE_OUT_MS = 550;
const FINAL_MS = 5000;
const NARROW_AFTER_MS = 800;
const BETWEEN_CLICKS_MS = 1000;
const TAB_WIDTH = 25;
/** Waits for the last step, since a window changes its size in several steps. */
const SETTLED_MS = 300;

export function useBoard({ name, bounding, componentName, energyData }: BoardOption, handlerClose?: HandlerClose) {
  const overlay = useOverlay('EnergyShow', componentName, handlerClose);
  const rows = shallowRef<EnergyGroupRecord[]>();
  const isFinal = ref(false);
  /** The board has slid out of the window, because the pupil has folded it or the final board comes next. */
  const isOut = ref(false);
  const showsGains = ref(false);
  const records = new EnergyRecords();
  let ownGroupId: number | undefined;
  let isFinishing = false;
  let clickTime = -Infinity;
  // Cancels the running timer of each kind. There is at most one of each.
  const cancel = { gains: () => {}, narrowing: () => {}, final: () => {}, resizing: () => {} };

  let place = bounding;

  async function lay(changes: Partial<Bounding>): Promise<void> {
    if (!place) return;
    place = { ...place, ...changes };
    await pageApi.bvManager.updateBrowserView({ name, bounding: place }).catch(log.error);
  }

  async function setWidth(width = bounding?.width): Promise<void> {
    cancel.narrowing();
    log.info(width === TAB_WIDTH ? '能量榜单：缩小' : '能量榜单：正常大小');
    await lay({ width });
  }

  /** The client resizes views with the window. A smaller view cuts off the board; a larger one takes clicks. */
  async function keepSize(): Promise<void> {
    if (!place || (innerWidth === place.width && innerHeight === place.height)) return;
    const { data } = await pageApi.bvManager.getBrowserViewInfo({ name });
    if (data && !overlay.isOver) await lay({ x: data.bounding.x, y: data.bounding.y });
  }

  function showRunning(groups: GroupEnergy[]): void {
    rows.value = records.update(groups, ownGroupId);
    log.info('能量榜单数据处理之后： ', rows.value);
    showsGains.value = true;
    cancel.gains();
    cancel.gains = overlay.after(GAINS_MS, () => (showsGains.value = false));
  }

  function showFinal(groups: GroupEnergy[]): void {
    const ranking = new EnergyRecords().update(groups, ownGroupId);
    const slideIn = (): void => {
      [rows.value, isFinal.value, isOut.value] = [ranking, true, false];
      cancel.final = overlay.after(FINAL_MS, overlay.close);
    };
    isFinishing = true;
    cancel.final();
    if (isOut.value) void setWidth();
    if (isOut.value || !rows.value) return slideIn();
    isOut.value = true;
    cancel.final = overlay.after(SLIDE_OUT_MS, slideIn);
  }

  function getData(source: string, given: EnergyData | undefined): void {
    log.info('getData 加载数据进行显示', source, given);
    try {
      const { groupInfo, isFinish } = given?.data ?? {};
      if (!Array.isArray(groupInfo)) throw new Error('no groups');
      ownGroupId = given?.groupId ?? ownGroupId;
      if (isFinish === 1) showFinal(groupInfo);
      else if (isFinishing) log.info('能量榜单结束中，再次监听到打开不处理');
      else showRunning(groupInfo);
    } catch (error) {
      log.error('error', error);
      // An empty view would take the clicks that are meant for the class.
      if (!rows.value) overlay.after(0, overlay.close);
    }
  }

  async function changeAllowStatus(): Promise<void> {
    if (isFinishing || performance.now() - clickTime <= BETWEEN_CLICKS_MS)
      return log.info('changeAllowStatus return', clickTime);
    clickTime = performance.now();
    if (isOut.value) {
      await setWidth();
      isOut.value = false;
    } else {
      isOut.value = true;
      cancel.narrowing = overlay.after(NARROW_AFTER_MS, () => void setWidth(TAB_WIDTH));
    }
  }

  log.info('能量榜单进入预定位置 new');
  getData('option', energyData);
  watch(
    () => classroomStore.state.energyData as EnergyData,
    (data) => getData('store', data),
    { flush: 'sync' },
  );
  log.info('注册强制关闭action');
  useEvent(CrossPageEvent.closeEnergyShow, () => {
    log.info('调用强制关闭方法，当前能量榜单是否打开 ', Boolean(rows.value));
    overlay.close();
  });
  function whenSettled(): void {
    cancel.resizing();
    cancel.resizing = overlay.after(SETTLED_MS, () => void keepSize().catch(log.error));
  }
  useListener(window, 'resize', whenSettled);
  whenSettled();

  return { rows, isFinal, isOut, showsGains, changeAllowStatus };
}
