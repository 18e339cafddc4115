// Requests of pages that list a pupil's courses and lessons. Each describes the client as it is at that moment.
import { clientFields, requester } from '../base/api';
import { define } from '../base/registry';

/**
 * Applies to every path in the table below, as it is handed over once for all of them.
 */
const LONGEST_MS = 5000;

/**
 * Callers pass a key of this table as `url`, not the path: `courseNames` stands for
 * '/elearning/course/coursenamelist'. A renamed key must therefore be changed at its callers too,
 * among them `DownloadManager`, which uses `lessonVideoUrl`, `downloadFinish`, `courseNames` and
 * `vodValidExpire`. `clientFields` is handed over itself, not the result of a call made here.
 */
export const courseApi = requester(
  {
    taskList: '/elearning/student/studenttasklist',
    updateUrl: '/noctil/publish/checkappupdate',
    pv: '/elearning/ajax/dailylog',
    audioUrl: '/elearning/ajax/rtmppulladdr',
    updateReport: '/noctil/publish/updatereport',
    courseList: '/elearning/student/courselist',
    courseChapter: '/elearning/student/webcoursedetail',
    rankList: '/elearning/score/ranklist',
    videoPlayTime: '/course/student/videoplayrecord',
    renewvideo: '/elearning/student/renewvideo',
    vodValidExpire: '/elearning/student/videoexpireinfo',
    courseNames: '/elearning/course/coursenamelist',
    feedback: '/elearning/student/feedback',
    uploader: '/elearning/student/upload',
    feedbackpage: '/elearning/student/feedbackpage',
    lessonVideoUrl: '/elearning/lesson/videoaddr',
    videoSignLesson: '/course/lesson/videosignlesson',
    deleteVideoSign: '/course/lesson/deletevideosign',
    webmycourselist: '/elearning/main/webmycourselist',
    monthList: '/elearning/student/webstudentindex',
    webweekcalendar: '/elearning/main/webweekcalendar',
    updateCoin: '/elearning/main/realinfo',
    relogin: '/session/submit/relogin',
    getTimeStamp: '/elearning/ajax/getcurrenttimestamp',
    submitQestion: '/elearning/main/questionnaire',
    /** Tells the school that a lesson has been downloaded. */
    downloadFinish: '/course/student/donedownload',
  },
  clientFields,
  LONGEST_MS,
);

// The factory returns the very function that modules import, so both ways share one table of
// paths.
define('window-client-player:widget/common/api/api', () => courseApi);
