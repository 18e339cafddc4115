// What the pupil has chosen among the selectors and tabs that the server offers.
import { computed, reactive, ref, shallowRef, watch } from 'vue';
import { listOf } from '@/enum/answers';
import { $vd } from '../../../shell/monitoring/tracking';
import { type Filter, type FilterValue, type Option, optionsOf, type StudyConfig } from './records';

export interface Choice {
  id: FilterValue;
  label: string;
}

interface Selector {
  selectName: string;
  showName: string;
  options: Choice[];
}

const choicesOf = (options?: Option[]): Choice[] =>
  optionsOf(options).map(({ values, showName }) => ({ id: values, label: showName }));

export function useCourseFilter(config: () => StudyConfig, changed: (filter: Filter) => void) {
  const activeSelectFilter = reactive<Filter>({});
  const tabList = shallowRef<Choice[]>([]);
  const activeTabKey = ref('');

  /** Selectors without options are not shown. */
  const selectors = computed((): Selector[] =>
    listOf(config().lmSelectList)
      .map(({ selectName, showName, optionList }) => ({ selectName, showName, options: choicesOf(optionList) }))
      .filter(({ options }) => options.length > 0),
  );

  const tell = () => changed({ ...activeSelectFilter });

  function resetSelectors(): void {
    for (const { selectName, options } of selectors.value) activeSelectFilter[selectName] = options[0].id;
  }

  // A configuration without tabs leaves the present tabs as they are.
  watch(
    config,
    ({ lmTabInfo }) => {
      resetSelectors();
      const tabs = optionsOf(lmTabInfo?.tabList);
      if (lmTabInfo?.tabType && tabs.length > 0) {
        activeTabKey.value = lmTabInfo.tabType;
        tabList.value = choicesOf(tabs);
        for (const { isDefault, values } of tabs) if (isDefault) activeSelectFilter[lmTabInfo.tabType] = values;
      }
      if (selectors.value.length > 0 || tabs.length > 0) tell();
    },
    { immediate: true },
  );

  const chosenOf = ({ selectName, options }: Selector) =>
    options.find(({ id }) => id === activeSelectFilter[selectName]);

  function labelOf(selector: Selector): string {
    const chosen = chosenOf(selector);
    return chosen && chosen !== selector.options[0] ? chosen.label : selector.showName;
  }

  function changeSelector(selector: Selector, optionid: FilterValue): void {
    const { showName: filtername, selectName: filterid } = selector;
    activeSelectFilter[filterid] = optionid;
    $vd.track('GTV_006', { filtername, filterid, optionname: chosenOf(selector)?.label, optionid });
    tell();
  }

  function changeTab(tab: FilterValue): void {
    resetSelectors();
    $vd.track('GTV_005', { name_tab: activeTabKey.value, subject_tab: tab });
    activeSelectFilter[activeTabKey.value] = tab;
    tell();
  }

  return { activeSelectFilter, activeTabKey, tabList, selectors, labelOf, changeSelector, changeTab };
}
