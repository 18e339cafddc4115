// A room page that does what a lecture requires, and records what it gets.

export const LECTURE_PATH = '/classroom/lecture';

/** The switches of a course that a lecture reads. */
const switches = (types: Record<string, number>) =>
  Object.fromEntries(Object.entries(types).map(([name, type]) => [name, { type }]));

export const liveCourse = switches({
  signo_lcs_channel: 1,
  signo_local_source: 0,
  has_lesson_status: 1,
  teacher_streamconf: 0,
  container_conf: 1,
});

export const recordedCourse = { ...liveCourse, ...switches({ signo_local_source: 1, container_conf: 0 }) };

export interface LectureSetup {
  lessonId: number;
  liveRoomId: number;
  lcsConfig: object[];
  courseConfig: object;
  /** Course-ware to download before the start. */
  packages: object[];
  /** The numbers of the signals for which the page registers. */
  numbers: number[];
  /** More options for the bootstrap. */
  options: object;
}

/** `got` lists the page's signals, `updates` the lecture's updates. `prepare(setup)` does all up to the bootstrap. */
export const lecturePage = `<!doctype html><title>Lecture</title>.<script>
  const { invokeMethod, signalManager, CommonData } = ZI2Dodeve;
  const [got, updates] = [(window.got = []), (window.updates = [])];
  invokeMethod.lectureUpdate((update) => updates.push(update));
  window.listen = (numbers) => numbers.forEach((number) => signalManager.signRegister(number, (one) => got.push(one)));

  const download = (curResourceId, sourceList) => new Promise((done, fail) =>
    invokeMethod.courseware({ curResourceId, resource: [{ resourceId: curResourceId, sourceList }] }, (report) => {
      if (report.event === 'finish') done();
      if (report.event === 'downloadError') fail(new Error(JSON.stringify(report)));
    }));

  window.prepare = async ({ lessonId, liveRoomId, lcsConfig, courseConfig, packages, numbers, options }) => {
    CommonData.setCourseId(1);
    CommonData.setLessonId(lessonId);
    CommonData.setLiveRoomId(liveRoomId);
    CommonData.setInitData({ lcsConfig });
    CommonData.setStreamConf({ streamId: 'stream-' + liveRoomId });
    if (packages.length > 0) await download(liveRoomId, packages);
    const answer = await invokeMethod.lectureBootstrap({ courseConfig, ...options });
    listen(numbers);
    return answer;
  };
</script>`;
