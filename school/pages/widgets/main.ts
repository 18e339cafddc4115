// Shows each widget of the playback pages on a small page of its own: `?show=NAME`, with the ids of lesson and course.
import '@kit/look.css';
import { type Component, createApp } from 'vue';
import { getUrlParam } from '@kit/query';
import WidgetList from './WidgetList.vue';
import { widgets } from './widgets';

const widget = widgets.find(({ name }) => name === getUrlParam('show'));
const page: Component = widget ? (await widget.load()).default : WidgetList;
document.documentElement.classList.toggle('blackboard', !widget?.isLight);
createApp(page).mount('#app');
