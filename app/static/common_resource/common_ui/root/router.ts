import { createRouter, createWebHashHistory } from 'vue-router';
import { renderedKinds } from './options';

/** An overlay is nothing without its request, so no route shows one. */
const component = { render: () => null };

export const router = createRouter({
  history: createWebHashHistory(),
  routes: [
    { path: '/', name: 'Index', component },
    ...renderedKinds.map((name) => ({ path: `/${name}`, name, component })),
    { path: '/:unknown(.*)', redirect: { path: '/' } },
  ],
});
