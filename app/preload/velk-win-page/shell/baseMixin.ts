// Shared by the root, the header, the login overlay and the My page.
import { conf } from './conf';
import { fetchUserInfo } from './session';

/** This application imports it from the store. @offered */
export { appId } from './store';

export const avatarDefault = conf.AVATAR_DEFAULT;

type UserRecord = NonNullable<Awaited<ReturnType<typeof fetchUserInfo>>>;

/** Fetches the user record, and updates it everywhere. The callback gets an empty record if that fails. */
export async function getUserInfoData(callback?: (record: Partial<UserRecord>) => void): Promise<void> {
  const record = await fetchUserInfo();
  callback?.(record ?? {});
}
