// The page of the home window.
import '@kit/look.css';
import './shell/base.css';
import { showCutTexts } from '@kit/cutTexts';
import { dropStrayClicks } from '@kit/doubleClicks';
import { createApp } from 'vue';
import AppRoot from './shell/boot/AppRoot.vue';
import { initApp } from './shell/boot/initApp';
import { conf } from './shell/conf';
import { eventBus } from './shell/eventBus';
import { setApmPage, startApm } from './shell/monitoring/apm';
import { trackingPlugin } from './shell/monitoring/tracking';
import { router } from './shell/router';
import { h5PluginAction } from './shell/webPage/h5PluginAction';
import { winStorage } from './shell/winStorage';

startApm();
trackingPlugin(router, { useRouterPlugin: true });
// Framed pages and the client's scripts use these globals. The application itself imports the objects.
Object.assign(window, { eventBus, conf, winStorage, h5PluginAction, _h5PluginAction: h5PluginAction });
router.afterEach((to) => setApmPage(to));
showCutTexts();
dropStrayClicks();
initApp(() => createApp(AppRoot).use(router).mount('#app'));
