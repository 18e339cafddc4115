import { viewMethods } from './methods';
import { methodsOf, type Requests } from './requests';

/** `ZI2Dodeve.bvManager`: the views of the window. */
export function createBvManager(requests: Requests) {
  const methods = methodsOf(viewMethods, requests);
  return { ...methods, getBrowserViews: methods.getBrowserViewIdNameMap };
}
