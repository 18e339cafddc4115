// The view "room": it fetches the course-ware, starts the lecture, and shows the teacher and the chat beside the stage.
import '@kit/look.css';
import { createApp } from 'vue';
import { classroomPagePlugin } from '@kit/overlays/plugin';
import { client } from '../client';
import { ROOM_SHOWN } from '../wire';
import ClassView from './ClassView.vue';

createApp(ClassView).use(classroomPagePlugin).mount('#app');
client.invokeEmitOn.emit(ROOM_SHOWN, {}, 'parent');
