// The lesson's slides: a container that is there from the start and turns its page at each update.
import '@kit/look.css';
import { createApp, h, ref } from 'vue';
import type { Slide } from '../wire';
import { resource, runContainer } from './container';
import SlideView from './SlideView.vue';

const shown = ref<{ slide: Slide; page: number; pages: number }>();
let resources = '';

createApp(() => h(SlideView, { shown: shown.value })).mount('#app');
runContainer('courseContainer', {
  BOOTSTRAP: ({ resourceUrl }) => void (resources = resourceUrl.replace(/\/$/, '')),
  async UPDATE({ signoData: { data } }) {
    const deck = await resource<Slide[]>(`${resources}/${data.tid}/slides.json`);
    const page = data.page ?? 1;
    shown.value = { slide: deck[page - 1], page, pages: deck.length };
  },
  RESET: () => void (shown.value = undefined),
});
