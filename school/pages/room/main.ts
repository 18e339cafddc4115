// The page of a room window.
import '@kit/look.css';
import { createApp } from 'vue';
import ClassRoom from './ClassRoom.vue';

createApp(ClassRoom).mount('#app');
