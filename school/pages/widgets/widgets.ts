import type { Component } from 'vue';

interface Widget {
  /** The name in the page's address. */
  name: string;
  title: string;
  /** For widgets that are shown after class. The others are dark, like a class. */
  isLight?: boolean;
  load(): Promise<{ default: Component }>;
}

export const widgets: Widget[] = [
  { name: 'card', title: '答题卡（上课时）', load: () => import('./CardPage.vue') },
  { name: 'notice', title: '答题提示', load: () => import('./NoticePage.vue') },
  { name: 'marks', title: '标记', load: () => import('./MarksPage.vue') },
  { name: 'exam', title: '随堂测（上课时）', load: () => import('./ExamPage.vue') },
  { name: 'examResult', title: '随堂测（下课后）', isLight: true, load: () => import('./ExamResultPage.vue') },
  { name: 'downloads', title: '回放缓存', isLight: true, load: () => import('./DownloadsPage.vue') },
  { name: 'small', title: '学分和提示', load: () => import('./SmallOnes.vue') },
  { name: 'readAlong', title: '跟读题', load: () => import('./ReadAlongPage.vue') },
  { name: 'carousel', title: '同学还在学', load: () => import('./CarouselPage.vue') },
];
