/*
 * Maps the part of the address after the # to screens that load on demand or ahead of time.
 */
import { createRouter, createWebHashHistory } from 'vue-router';

const routes = [
  { path: '/', name: 'homepage', component: () => import('./screens/HomePage.vue') },
  { path: '/nologin', name: 'nologin', component: () => import('./screens/NoLogin.vue') },
  { path: '/cache', name: 'cache', component: () => import('./cache/CachePage.vue') },
  { path: '/timetables', name: 'timetables', component: () => import('./screens/TimeTables.vue') },
];

export const router = createRouter({ history: createWebHashHistory(), routes });

export function fetchScreensAhead(): void {
  // import() caches a loaded module, so opening its screen later needs no second load.
  for (const { component } of routes) void component();
}
