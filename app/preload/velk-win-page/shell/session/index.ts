// The pupil's session: who is signed in, kept in the store, the page's storage and the client.
export { relogin, reloginForShortTime } from './relogin';
export { $userInfo, fetchUserInfo, learnPupil, logoutSession, type UserRecord } from './session';
