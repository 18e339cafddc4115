// The room in which a downloaded mixed-room lesson plays.
import '@kit/look.css';
import './room.css';
import { handleHistory } from '@kit/classroom/historyLock';
import { _kcef } from '@kit/classroom/kcef';
import { logProperties } from '@kit/classroom/log';
import { dropStrayClicks } from '@kit/doubleClicks';
import { type App, createApp } from 'vue';
import { $dialog, $toast } from './notices';
import OfflineRoomApp from './OfflineRoomApp.vue';
import { router } from './router';

/** What templates may use, as in the pages of a live class. Scripts import it. */
const roomPagePlugin = {
  install(app: App): void {
    const own = { $toast, $dialog, $kCef: _kcef, $handleHistory: handleHistory };
    Object.assign(app.config.globalProperties, logProperties, own);
  },
};

createApp(OfflineRoomApp).use(router).use(roomPagePlugin).mount('#app');
dropStrayClicks();
