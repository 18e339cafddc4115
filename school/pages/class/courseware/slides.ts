// The lesson's slides. Their container exists from the start, and turns the page at each update.
import '@kit/look.css';
import { createApp, h, ref } from 'vue';
import { classroomBus } from '@kit/classroom/sync';
import type { Signal, Slide } from '../wire';
import { resource, runContainer } from './container';
import SlideView from './SlideView.vue';

const shown = ref<{ slide: Slide; page: number; pages: number }>();
let resources = '';
let wanted: Signal['data'] | undefined;

async function turnTo(data: Signal['data']): Promise<void> {
  wanted = data;
  const deck = await resource<Slide[]>(`${resources}/${data.tid}/slides.json`);
  const page = data.page ?? 1;
  if (wanted === data) shown.value = { slide: deck[page - 1], page, pages: deck.length };
}

// The pupil has pressed "refresh" in the help centre.
classroomBus.$on('KEJIAN_REFRESH', () => void (wanted && turnTo(wanted).catch(console.warn)));

createApp(() => h(SlideView, { shown: shown.value })).mount('#app');
runContainer('courseContainer', {
  BOOTSTRAP: ({ resourceUrl }) => void (resources = resourceUrl.replace(/\/$/, '')),
  UPDATE: ({ signoData }) => turnTo(signoData.data),
  RESET: () => void (shown.value = wanted = undefined),
});
