// What the player is started with: the lesson's playlist, and the two canvases with their parts of its picture.
import { executeHostMethod } from '@kit/classroom/kcef';
import { pageLog as log } from '@kit/classroom/log';
import { OfflineHostMethod } from '../hostMethods';
import { CommonData } from '../lesson/CommonData';
import { $dialog } from '../notices';
import { exitClassRoom } from '../page';
import type { PlayerSetup } from './RoomPlayer';

export const CanvasId = { courseware: 'lbp-player', teacher: 'teacher-player' } as const;

const NO_ADDRESS = '未获取到播放器资源地址，请联系客服';

const cut = (id: string, rectangle: unknown) => ({
  $canvas: document.querySelector<HTMLCanvasElement>(`#${id}`),
  scissor: typeof rectangle === 'string' ? rectangle.split(',').filter(Boolean) : [],
});

function tellOfMissingAddress(): void {
  log.info(NO_ADDRESS);
  const onClick = (close: () => void): void => {
    log.info('资源地址获取不到，点击触发退出教室');
    exitClassRoom();
    close();
  };
  $dialog({ title: '温馨提示', msg: NO_ADDRESS, confirmBtn: { text: '退出教室', onClick } });
}

/** Without a playlist the returned address is empty, and the pupil sees a message. */
export async function lessonSource(): Promise<PlayerSetup> {
  const scissorInfo = CommonData.getScissorInfo() ?? {};
  log.info('Player-scissorInfo', scissorInfo);
  const playlist = await executeHostMethod(OfflineHostMethod.getDecodeM3U8Path, { path: CommonData.getPath() }).catch(
    (error: unknown) => log.error('getVideoUrl has error', error),
  );
  log.info('getVideoUrl nowM3u8RealPath', playlist);
  const url = typeof playlist === 'string' ? playlist : '';
  if (!url) tellOfMissingAddress();
  const [uid, lessonId] = [CommonData.getUid(), CommonData.getLessonId()];
  log.info('Player-init', url, uid, lessonId);
  return {
    canvas: [cut(CanvasId.courseware, scissorInfo.lecture_rect), cut(CanvasId.teacher, scissorInfo.teacher_rect)],
    url,
    uid,
    lessonId,
    appId: CommonData.getAppId(),
    liveroomId: CommonData.getLiveRoomId(),
  };
}
