import { createApp } from 'vue';
import { define } from '../base/registry';
import ChatPanel from './ChatPanel.vue';

/** Replays the chat in the page's element `js-chatroom`. */
export const chatroom = define('win-client-player:widget/chatroom/chatroom', () =>
  createApp(ChatPanel).mount('#js-chatroom'),
);
