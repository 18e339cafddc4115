export { getCookies, SessionCookies, sessionCookies } from './sessionCookies';
export { uploadFileToServer } from './uploadFileToServer';
