// The page of a view that a room lays over itself.
import '@kit/look.css';
import { createApp } from 'vue';
import ColouredView from './ColouredView.vue';

createApp(ColouredView).mount('#app');
