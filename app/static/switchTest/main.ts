// The configuration tool: a few keys of the runtime file.
import { createApp } from 'vue';
import SwitchForm from './SwitchForm.vue';

createApp(SwitchForm).mount('#app');
