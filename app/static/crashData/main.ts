// The crashes of one day, by version and by user.
import { createApp } from 'vue';
import CrashViewer from './CrashViewer.vue';

createApp(CrashViewer).mount('#app');
