export { Time, time, time as default } from './time';
export { UpdateNtpDate, updateNtpDate } from './updateNtpDate';
