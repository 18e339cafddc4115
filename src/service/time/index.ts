export { Time, time, time as default } from './time';
export { builtAt, UpdateNtpDate, updateNtpDate } from './updateNtpDate';
