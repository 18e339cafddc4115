// The player of recorded lessons, both of those on disk and of those that the school streams.
import './globals';
import '@kit/look.css';
import './page.css';
import { dropStrayClicks } from '@kit/doubleClicks';
import { define, loadLater } from '@kit/widgets/base/registry';
import { chatroom } from '@kit/widgets/chat';
import { clientUpdate } from '@kit/widgets/update';
import { createApp } from 'vue';
import RoomSelect from './lesson/RoomSelect.vue';
import PlayerApp from './PlayerApp.vue';
import VideoDialog from './VideoDialog.vue';

define('win-client-player:widget/common/video-dialog/dialog', () => VideoDialog);
define('win-client-player:widget/vod-player/room-select/room-select', () => RoomSelect);

const playbackView = define('win-client-player:widget/vod-player/vod-player', () =>
  createApp(PlayerApp).mount('#js-player'),
);

// The order matters: the player, the chat, the update.
playbackView();
chatroom();
clientUpdate();
dropStrayClicks();

loadLater(() => import('@kit/widgets/library'));
