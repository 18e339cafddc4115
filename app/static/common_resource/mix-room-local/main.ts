// The room in which a downloaded mixed-room lesson plays.
import '@kit/look.css';
import './room.css';
import { roomStore } from '@kit/classroom/store/roomStore';
import { createApp } from 'vue';
import OfflineRoomApp from './OfflineRoomApp.vue';
import { router } from './router';

createApp(OfflineRoomApp).use(router).use(roomStore).mount('#app');
