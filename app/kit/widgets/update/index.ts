import { createApp } from 'vue';
import { define } from '../base/registry';
import UpdatePanel from './UpdatePanel.vue';

/** Offers newer clients in the page's element `update-version`. */
export const clientUpdate = define('win-client-player:widget/update/update', () =>
  createApp(UpdatePanel).mount('#update-version'),
);
