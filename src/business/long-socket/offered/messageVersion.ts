// @offered: the client itself reads each lecture from the beginning.
import { localData } from '@/data/localData';

/** Returns the version up to which a lecture has read the normal channel at this data centre, as it was last saved. */
export const getMsgVerID = (connectID: string, idcTag: string): number =>
  parseInt(String(localData.get(`${connectID}_${idcTag}`)), 10) || 1;
