// @offered: this file.
import { serviceHosts } from '..';

export const CLOUD = `https://${serviceHosts.remoteConfig}/noctil/app/reqctrl`;
/** Mark points of the long connection, on a server of the developers. */
export const LCS_MARK_UPLOAD_SERVER_DEV = `http://${serviceHosts.realTimeDev}/dusk-lantern/v2/scs`;
export const S3TEST = `https://${serviceHosts.testStore}`;
