// Loads the data of the programme page: its entrances, and batches of the pupils' works.
import { onScopeDispose, reactive, ref, shallowRef } from 'vue';
import { isList, listOf } from '@/enum/answers';
import { $api } from '../../shell/api';
import { onPageActive, onPageOffline } from '../../shell/pageHooks';
import { $toast } from '../../shell/widgets/toast';
import { answerOf, type LoadStatus } from '../answers';
import { usePageMask } from '../pageMask';
import type { Banner, Entrances, Product } from './entries';

interface EntranceAnswer {
  banner?: { bannerList?: Banner[] };
  expand?: Entrances;
}

interface WorksAnswer {
  workList?: Product[];
  practiceIds?: string;
}

/** "change" loads another batch, and "refresh" loads a list again that has failed. */
export type WorksFetch = 'change' | 'refresh';

const SHORTEST_SPIN_MS = 1000;

export function useProgram() {
  const loadSuccess = ref<LoadStatus>('loading');
  const isOnline = ref(true);
  const bannerList = shallowRef<Banner[]>([]);
  const expandEntrance = shallowRef<Entrances>({});
  const productList = shallowRef<Product[]>([]);
  const productLoad = reactive<Record<WorksFetch, LoadStatus>>({ change: 'success', refresh: 'success' });
  const setLoading = usePageMask();
  let practiceIds = '';
  let spin: number | undefined;

  async function getBannerEntrance(): Promise<void> {
    loadSuccess.value = 'loading';
    const answer = await answerOf($api.program_entrance<EntranceAnswer>());
    loadSuccess.value = answer?.expand ? 'success' : 'fail';
    if (!answer?.expand) return;
    bannerList.value = listOf(answer.banner?.bannerList);
    expandEntrance.value = answer.expand;
  }

  async function getProductData(kind?: WorksFetch): Promise<void> {
    if (kind && productLoad[kind] === 'loading') return;
    if (kind) productLoad[kind] = 'loading';
    const start = Date.now();
    const answer = await answerOf($api.program_worklist<WorksAnswer>(practiceIds ? { practiceIds } : {}));
    if (!answer || !isList(answer.workList)) {
      productLoad[kind ?? 'refresh'] = 'fail';
      if (kind === 'change') $toast({ msg: '加载失败，请重试' });
      return;
    }
    productList.value = listOf(answer.workList);
    practiceIds = answer.practiceIds ?? '';
    if (kind === 'change') {
      $toast({ msg: '更换成功' });
      spin = window.setTimeout(() => (productLoad.change = 'success'), start + SHORTEST_SPIN_MS - Date.now());
    } else {
      productLoad.refresh = 'success';
    }
  }

  async function pageInit(): Promise<void> {
    setLoading(true);
    await Promise.all([getBannerEntrance(), getProductData()]);
    setLoading(false);
  }

  onPageOffline((online) => {
    isOnline.value = online;
    if (online) return void pageInit();
    loadSuccess.value = 'fail';
    setLoading(false);
  });
  // The school may answer by now, or the client may have learned where it has moved its services.
  onPageActive(() => {
    if (!isOnline.value) return;
    if (loadSuccess.value === 'fail') void pageInit();
    else if (productLoad.refresh === 'fail') void getProductData('refresh');
  });
  onScopeDispose(() => clearTimeout(spin));

  return { loadSuccess, isOnline, bannerList, expandEntrance, productList, productLoad, getProductData, pageInit };
}
