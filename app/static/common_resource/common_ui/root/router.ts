/*
 * Gives the start page and each rendered kind a hash route that draws nothing, and sends every
 * other path back to the start.
 */
import { createRouter, createWebHashHistory } from 'vue-router';
import { renderedKinds } from './options';

/** Routes show nothing: overlays appear only on request. */
const component = { render: () => null };

export const router = createRouter({
  history: createWebHashHistory(),
  routes: [
    { path: '/', name: 'Index', component },
    ...renderedKinds.map((name) => ({ path: `/${name}`, name, component })),
    { path: '/:unknown(.*)', redirect: { path: '/' } },
  ],
});
