// Every page, each loaded when it is first visited.
import type { RouteMeta, RouteRecordRaw } from 'vue-router';
import AppLayout from '../layout/AppLayout.vue';

declare module 'vue-router' {
  interface RouteMeta {
    /** The tab that stays highlighted. */
    navPath?: string;
    /** Shows the left navigation, and the logo in place of the back button. */
    isTabPage?: boolean;
  }
}

const tab = (navPath: string): RouteMeta => ({ navPath, isTabPage: true });
const ofStudy = { navPath: '/study-center' };
const ofMy = { navPath: '/my' };

/** The dialogs over the course detail. */
const ofCourseDetail: RouteRecordRaw[] = [
  { path: 'add-gongzh', name: 'AddGongzh', component: () => import('../../course/teacher/AddGongzh.vue') },
  { path: 'add-wx', name: 'AddWx', component: () => import('../../course/teacher/AddWx.vue') },
  { path: 'daoxue-video', name: 'daoxueVideo', component: () => import('../../course/teacher/GuideVideo.vue') },
  { path: 'device', name: 'CheckDevice', component: () => import('../../course/device/check/CheckDevice.vue') },
  {
    path: 'download-course',
    name: 'DownloadCourse',
    component: () => import('../../course/download/DownloadCourse.vue'),
  },
  {
    path: 'course-materials',
    name: 'CourseMaterials',
    component: () => import('../../course/materials/CourseMaterials.vue'),
  },
];

const studyArea: RouteRecordRaw[] = [
  {
    path: 'index',
    name: 'StudyCenter',
    component: () => import('../../course/studyCenter/StudyCenter.vue'),
    meta: tab('/study-center'),
  },

  {
    path: 'calendar',
    name: 'CourseCalendar',
    component: () => import('../../course/calendar/CourseCalendar.vue'),
    meta: ofStudy,
  },
  {
    path: '/course-detail',
    name: 'CourseDetail',
    component: () => import('../../course/detail/CourseDetail.vue'),
    meta: ofStudy,
    children: ofCourseDetail,
  },
];

const pages: RouteRecordRaw[] = [
  {
    path: '/program',
    name: 'Program',
    component: () => import('../../course/program/ProgramPage.vue'),
    meta: tab('/program'),
  },

  {
    path: '/study-center',
    redirect: '/study-center/index',
    component: () => import('../../course/StudyArea.vue'),
    children: studyArea,
  },
  {
    path: '/sub-folder/:id/:courseType/:title',
    name: 'SubFolder',
    component: () => import('../../course/materials/SubFolder.vue'),
  },
  { path: '/cache', name: 'Cache', component: () => import('../../cache/CachePage.vue') },
  { path: '/my', name: 'My', component: () => import('../../course/my/MyPage.vue'), meta: tab('/my') },
  {
    path: '/device-testing',
    name: 'device-testing',
    component: () => import('../../course/device/testing/DeviceTestingPage.vue'),
    meta: ofMy,
  },
  {
    path: '/system-setting',
    name: 'system-setting',
    component: () => import('../../cache/settings/SystemSetting.vue'),
    meta: ofMy,
  },
  { path: '/about-us', name: 'about-us', component: () => import('../../course/about/AboutUs.vue'), meta: ofMy },
];

export const routes: RouteRecordRaw[] = [
  { path: '/', name: 'Layout', component: AppLayout, redirect: '/program', children: pages },
  // Addresses also come from services. An address without a page must not leave the window empty.
  { path: '/:unknown(.*)', name: 'unknown', redirect: '/' },
];
