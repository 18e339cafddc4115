import type { Component } from 'vue';

interface Widget {
  /** In the page's address. */
  name: string;
  title: string;
  load(): Promise<{ default: Component }>;
}

export const widgets: Widget[] = [
  { name: 'card', title: '答题卡（上课时）', load: () => import('./CardPage.vue') },
  { name: 'marks', title: '标记', load: () => import('./MarksPage.vue') },
];
