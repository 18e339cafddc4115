// The tables of a lesson's records in one piece. @offered: the client itself imports each of these files directly.
// The values in `preloading` are not among them, because some have the same names as those in `playBack`.
export * from '@/enum/commonData/studentTplConf';
export * from './offlineLecture';
export * from './playBack';
export * from './room';
export * from './styleConf';
