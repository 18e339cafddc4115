// Enters a class: asks the school, downloads the course-ware, and starts the lecture.
import { client } from '../client';
import type { ClassKind, Entry } from '../wire';

const { invokeMethod } = client;

/** With this mark, the connection's quality log begins to take samples. */
const ENTER_ROOM = 102;

/** On a dead line, a request would otherwise wait for minutes. The overlay for photos gives up a little later. */
const ANSWER_WITHIN_MS = 25_000;

/** The school has answered, and would answer the same again. */
export class Refusal extends Error {}

export async function askSchool<Data>(path: string, form?: FormData): Promise<Data> {
  const signal = AbortSignal.timeout(ANSWER_WITHIN_MS);
  const answer = (await fetch(path, { signal, ...(form && { method: 'POST', body: form }) })
    .then((response) => response.ok && response.json())
    .catch(() => null)) as { errNo: number; errMsg: string; data: Data } | null | false;
  if (!answer) throw new Error('连不上学校，请检查网络。');
  if (answer.errNo !== 0) throw new Refusal(answer.errMsg);
  return answer.data;
}

/** Returns whether the school can be reached at all. */
export const reachesSchool = (withinMs: number): Promise<boolean> =>
  fetch(location.pathname, { method: 'HEAD', cache: 'no-store', signal: AbortSignal.timeout(withinMs) }).then(
    () => true,
    () => false,
  );

interface Report {
  event: string;
  parameters: { progress: number; errMsg: string };
}

/** Downloads what the lesson needs at its start. The rest follows while it runs. */
export function download({ kind, courseware, liveRoomId }: Entry, onProgress: (percent: number) => void) {
  return new Promise<void>((done, fail) => {
    let hasFailed = false;
    const hear = (report: unknown): void => {
      const { event, parameters } = report as Report;
      // Other packages may still be on their way for a moment after a failure.
      if (event === 'download' && !hasFailed) onProgress(parameters.progress);
      if (event === 'downloadError') {
        hasFailed = true;
        fail(new Error(`课件没有下载成功：${parameters.errMsg}`));
      }
      if (event === 'finish') done();
    };
    if (kind === 'ai') return void invokeMethod.coursewareAI({ ...courseware, curResourceId: liveRoomId }, hear);
    // Clients whose switch for split lists is off use this list.
    const sourceList = [...courseware.softwarePackageList, ...courseware.resourcePackageList];
    const resource = [{ ...courseware, sourceList, resourceSplitConfig: 1, resourceId: liveRoomId }];
    void invokeMethod.courseware({ resource, curResourceId: liveRoomId }, hear);
  });
}

const courseConfig = (kind: ClassKind) => {
  const isLive = kind === 'live';
  const type = (is: boolean) => ({ type: Number(is) });
  return {
    signo_lcs_channel: type(isLive),
    signo_local_source: type(!isLive),
    has_lesson_status: type(isLive),
    teacher_streamconf: type(!isLive),
    container_conf: type(true),
  };
};

/** Resolves when the client has set up the containers. `subscribe` runs before the first signal can come. */
export async function startLecture(entry: Entry, subscribe: () => void): Promise<void> {
  const { kind, uid, courseId, lessonId, liveRoomId, lcsConfig } = entry;
  const streamId = `stream_${liveRoomId}`;
  const common = client.CommonData;
  common.setUid(uid);
  common.setCourseId(courseId);
  common.setLessonId(lessonId);
  common.setLiveRoomId(liveRoomId);
  common.setGroupId(entry.groupId);
  common.setScoreStatus(1);
  common.setInitData({ lcsConfig });
  common.setStreamConf({ streamId });

  const isSetUp = new Promise<void>((done, fail) => {
    void invokeMethod.lectureUpdate((message) => {
      const { event, data } = message as { event: string; data: { status: number } };
      if (event !== 'INIT_CONTAINER_SETUP') return;
      if (data.status === 0) done();
      else fail(new Error('课件没有打开。'));
    });
  });
  await invokeMethod.lectureBootstrap(
    kind === 'ai'
      ? { isAI: true, courseId, lessonId, liveRoomId, lcsConfig, streamRoomId: streamId }
      : { courseConfig: courseConfig(kind) },
  );
  subscribe();
  // The client needs these to tell the school whose quality log it sends.
  const ids = { uid, liveRoomID: liveRoomId, lessonID: lessonId, streamID: streamId };
  void invokeMethod.markPoint('LCS', { point: 'initParams', data: ids });
  void invokeMethod.markPoint('LCS', { point: 'connect', data: { action: ENTER_ROOM } });
  await invokeMethod.lectureStart({});
  await isSetUp;
  invokeMethod.startIdleDownload(() => {});
}
