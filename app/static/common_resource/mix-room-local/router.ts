import { createRouter, createWebHashHistory } from 'vue-router';
import RoomView from './layout/RoomView.vue';
import { getSkinConfig } from './lesson/skin';

export const router = createRouter({
  history: createWebHashHistory(),
  routes: [
    { path: '/', name: 'index', component: RoomView },
    { path: '/:other(.*)', redirect: '/' },
  ],
});

// The room reads its colours only once, so the skin is loaded first. Lessons without a skin are shown too.
router.beforeEach(async () => void (await getSkinConfig()));
