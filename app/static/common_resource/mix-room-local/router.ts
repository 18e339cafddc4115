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

// The room reads its colours once. A lesson without a skin is shown all the same.
router.beforeEach(async () => void (await getSkinConfig()));
