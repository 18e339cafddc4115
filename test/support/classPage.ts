// The script of a class page that does nothing by itself. Roads and measurements call the kit through `window.kit`.
export { CommonData } from '@kit/classroom/commonData';
export { onEvent } from '@kit/classroom/pageApi';
export { classroomStore } from '@kit/classroom/store/classroomStore';
export { subscribeStoreSync, syncStoreAction } from '@kit/classroom/sync';
export { classBeforeDestroy } from '@kit/classroom/teardown';
export { commonUIFacade as facade } from '@kit/overlays/facade';
export { $toast } from '@kit/overlays/plugin';
export { skinStore } from '@kit/overlays/skins';
