import { define } from '../base/registry';
import AddMark from './AddMark.vue';
import MarkList from './MarkList.vue';

/** Sets marks. Belongs in the element that shows the video. */
export const addMark = define('win-common:widget/components/addition/video-sign-addition', () => AddMark);
/** Lists the lesson's marks at the window's right edge. */
export const markList = define('win-client-player:widget/video-sign/list/video-sign-list', () => MarkList);
