/** The `errNo` of an answer to somebody whose login has expired. */
export const LOGIN_EXPIRED = [3, 99];

/** The school's services, grouped by the kind of request. Paths are on the page's own origin. */
export const services = {
  get: {
    getUserInfo: '/frontcourse/pc/student/userinfodetail',
    lessonVideoUrl: '/frontcourse/pc/lesson/videoaddr',
    getStudyConfig: '/teachclass/lumera/outline',
    getTimeTable: '/study/learn/lmclasstimetable',
    getMyCourseList: '/teachcourse/velk/lmcourselist',
    getCalendarlist: '/study/learn/lmalltimetable',
    getcoursedetail: '/study/course/preview',
    hasLiveLesson: '/study/learn/lmhaslivelesson',
    courseDataList: '/frontcourse/public/material/coursematerial',
    lessonData: '/frontcourse/public/material/lessonmaterial',
    folderInfo: '/frontcourse/public/material/folderinfo',
    getpage: '/literacy/main/getpage',
    classroomEnter: '/liveme/student/classroom/enter',
  },
  post: {
    checkLogin: '/session/browse/checklogin',
    logout: '/session/pc/logout?ajax',
    program_entrance: '/literacy/main/expandentrance',
    checkGray: '/frontcourse/pc/student/gray',
    program_worklist: '/literacy/main/worklist',
    checkAppUpdate: '/pellamui/switch/upgrade',
    updateReport: '/pellamui/switch/reported',
    feedback: '/frontcourse/pc/student/problemfeedback',
    updateAvatar: '/frontcourse/pc/student/useravatarupdate',
    updateUserInfo: '/frontcourse/pc/student/userinfoupdate',
    videolist: '/frontcourse/pc/course/videolist',
    vodValidExpire: '/frontcourse/pc/course/videoexpireinfo',
    classroomPrePost: '/liveme/student/classroom/pre',
    playbackinfo: '/frontcourse/pc/lesson/playbackinfo',
    doneDownload: '/course/student/donedownload',
  },
  /** Multipart forms. */
  file: {},
} as const;

export type Group = keyof typeof services;
export type ServiceName = { [Name in Group]: keyof (typeof services)[Name] }[Group];

/** These services get "stuwin" as the `os` on every system. */
export const fixedOsApis: readonly ServiceName[] = [
  'getUserInfo',
  'lessonVideoUrl',
  'courseDataList',
  'lessonData',
  'folderInfo',
  'classroomEnter',
  'checkLogin',
  'logout',
  'checkGray',
  'feedback',
  'updateAvatar',
  'updateUserInfo',
  'videolist',
  'vodValidExpire',
  'classroomPrePost',
  'playbackinfo',
  'doneDownload',
];

const statusTexts: Record<number, string> = {
  400: '错误请求',
  401: '未授权，请重新登录',
  403: '拒绝访问',
  404: '请求错误,未找到该资源',
  405: '请求方法未允许',
  408: '请求超时',
  500: '服务器端出错',
  501: '网络未实现',
  502: '网络错误',
  503: '服务不可用',
  504: '网络超时',
  505: 'http版本不支持该请求',
};

/** Without a status there was no answer at all. */
export const failureText = (status?: number): string =>
  status === undefined ? '连接到服务器失败' : (statusTexts[status] ?? `连接错误!${status}`);
