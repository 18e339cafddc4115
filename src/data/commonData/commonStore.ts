import { CommonStore as BaseStore } from '@/enum/commonData';
import { localData } from '../localData';

/** The lesson's data in this process's persistent store. */
export class CommonStore extends BaseStore {
  private static instance: CommonStore | undefined;

  static getInstance(): CommonStore {
    return (CommonStore.instance ??= new CommonStore(localData));
  }
}

export default CommonStore.getInstance();
