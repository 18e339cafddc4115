// Values in the records that the school's servers hand out for a lesson.
export * from './offlineLecture';
export * from './playBack';
export * from './room';
export * from '@/enum/commonData/studentTplConf';
export * from './styleConf';
