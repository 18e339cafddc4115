export { CommonMethods, KCefClientInvokeMethod, KCefClientListenMethod } from '../../sharedIPC/v1/names';
