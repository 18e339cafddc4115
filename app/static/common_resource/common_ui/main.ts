// The page of every overlay view. It shows nothing until the page that has opened the view calls `UIInject`.
import '@kit/look.css';
import './page.css';
import { createApp } from 'vue';
import { CommonData } from '@kit/classroom/commonData';
import { installLogger } from '@kit/classroom/log';
import { subscribeStoreSync } from '@kit/classroom/sync';
import { trackerPlugin } from '@kit/classroom/tracker';
import { dropStrayClicks } from '@kit/doubleClicks';
import { classroomPagePlugin } from '@kit/overlays/plugin';
import { components, notices } from './kinds';
import { CommonUIRoot } from './root/CommonUIRoot';
import RootView from './root/RootView.vue';
import { router } from './root/router';

installLogger();
const root = new CommonUIRoot(components, notices);
const app = createApp(RootView, { root }).use(router).use(classroomPagePlugin);

app.config.errorHandler = (error, component, info) => root.fail(error, component?.$options.__name, info);
// The framework does not see errors in timers and promises. An event without an error is only a notice of the browser.
addEventListener('error', ({ error }) => void (error && root.fail(error)));
addEventListener('unhandledrejection', ({ reason }) => root.fail(reason));

subscribeStoreSync('setEnergyData');
dropStrayClicks();
app.mount('#app');
root._start();
app.use(trackerPlugin, {
  commonData: { paid: CommonData.getUid(), liveRoomExtraInfo: CommonData.getLiveRoomExtraInfo?.() },
});
