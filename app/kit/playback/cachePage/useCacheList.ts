// What both lists of the cache page share: reading the cache, selecting lessons, and deleting the selected ones.
import { computed, onUnmounted, reactive, watch, watchEffect } from 'vue';
import { Dialogv2 } from '../../dialog/Dialogv2';
import type { LessonCache } from './lessonCache';

export type Ticked = 'all' | 'some' | 'none';

export interface ListProperties {
  cache: LessonCache;
  manageStatus: boolean;
  /** How many rows of the list are drawn: a cache may hold hundreds of lessons. */
  drawn: number;
}

export interface ListEvents {
  setManageShow: [hasRows: boolean];
  /** The selected lessons have been deleted. */
  manage: [];
}

type Emit = <Name extends keyof ListEvents>(name: Name, ...payload: ListEvents[Name]) => void;

export function useCacheList(cache: LessonCache, kind: 'unend' | 'end', allIds: () => string[], emit: Emit) {
  const selected = reactive(new Set<string>());
  const ids = computed(allIds);
  const hasFiles = computed(() => cache.uid() !== '' && ids.value.length > 0);
  const isEmpty = computed(() => !hasFiles.value && (cache.isRead() || cache.uid() === ''));

  function ticked(some: readonly string[]): Ticked {
    const count = some.filter((id) => selected.has(id)).length;
    return count === 0 ? 'none' : count === some.length ? 'all' : 'some';
  }

  /** Selects all of these lessons, or none if all are selected already. */
  function toggle(some: readonly string[]): void {
    const change = ticked(some) === 'all' ? 'delete' : 'add';
    for (const id of some) selected[change](id);
  }

  function remove(some: readonly string[]): void {
    for (const id of some) selected.delete(id);
    if (some.length > 0) cache.deleteFiles(some, kind);
  }

  const chosen = (): string[] => ids.value.filter((id) => selected.has(id));

  function deleteAllFiles(): void {
    remove(chosen());
    deleteDialog.hide();
    emit('manage');
  }

  const deleteDialog: Dialogv2 = new Dialogv2({
    mainContent: '你确定要删除吗?',
    subContent: '删除后将无法恢复',
    onBtn: [
      { text: '取消', fn: () => deleteDialog.hide() },
      { text: '确认', fn: deleteAllFiles },
    ],
  });

  function getCacheList(): void {
    if (cache.uid() !== '') cache.getCacheFiles();
  }

  watch(() => cache.uid(), getCacheList, { immediate: true });
  onUnmounted(() => {
    deleteDialog.hide();
    deleteDialog.dialogWrap?.remove();
  });
  watchEffect(() => emit('setManageShow', hasFiles.value));

  const forPage = {
    selectReset: (): void => selected.clear(),
    deleteAll(): void {
      if (chosen().length > 0) deleteDialog.show();
    },
  };
  return { ids, hasFiles, isEmpty, ticked, toggle, remove, getCacheList, forPage };
}
