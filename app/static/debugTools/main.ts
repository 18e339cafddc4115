// The developer tool: the pages of one window.
import { createApp } from 'vue';
import DebugTools from './DebugTools.vue';

createApp(DebugTools).mount('#app');
