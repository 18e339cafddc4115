import { localData } from '@/data/localData';
import { LocalDataKey, ofPresentPupil } from '@/enum/storeKeys';
import type { StorageChange, StorageEntry } from './homeStorage';

interface Places {
  /** The pupil whose places are in the page's storage. */
  owner?: string;
  /** The entries of all others, by user id. */
  others: Record<string, StorageEntry[]>;
}

/**
 * Children who share a computer often share lessons, too, but players keep the place in a lesson under the lesson's id
 * alone. So the home page's entries change with the pupil. Takes the entries of the pupil before, and returns those of
 * the pupil who has signed in. What an earlier client has left belongs to whoever signs in first.
 */
export function placesFor(uid: string, present: StorageEntry[]): StorageChange[] {
  const { owner = uid, others } = localData.get<Places>(LocalDataKey.PLACES_IN_LESSONS) ?? { others: {} };
  const { [uid]: own = [], ...left } = others;
  const changes = ofPresentPupil.map((key) => ({ key, val: own.find((one) => one.key === key)?.val ?? null }));
  // One write of the file: if the client ended in between, one of the two would lose the places.
  localData.together(() => {
    if (owner !== uid) {
      left[owner] = present;
      for (const { key, val } of changes) localData.set(key, { type: 'writefile', name: key, data: val });
    }
    localData.set(LocalDataKey.PLACES_IN_LESSONS, { owner: uid, others: left });
  });
  return owner === uid ? [] : changes;
}
