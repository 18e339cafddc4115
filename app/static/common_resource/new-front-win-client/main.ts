// What the home window shows while there is no network: the way to the lessons that are kept on this machine.
import '@kit/look.css';
import { showCutTexts } from '@kit/cutTexts';
import { dropStrayClicks } from '@kit/doubleClicks';
import { createApp } from 'vue';
import App from './App.vue';
import { Dialogv2 } from '@kit/dialog/Dialogv2';
import { GLOBAL_VUE, USER_INFO, VERSION_CODE } from './globals';
import { fetchScreensAhead, router } from './router';
import { Toast } from './toast/Toast';

Object.assign(window, { GLOBAL_VUE, USER_INFO, VERSION_CODE });

const app = createApp(App);
Object.assign(app.config.globalProperties, { $Dialog: Dialogv2, $toast: Toast });
app.use(router).mount('#app');
showCutTexts();
dropStrayClicks();
requestIdleCallback(fetchScreensAhead);
