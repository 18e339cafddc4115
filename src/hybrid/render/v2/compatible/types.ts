import type { ZI2Dodeve } from '../ZI2Dodeve';

export type ViewApi = ZI2Dodeve & Required<Pick<ZI2Dodeve, 'invokeEmitOn'>>;

export type ActionCallback = (result: unknown) => void;
export type PluginAction = (action: string, params?: object, callback?: ActionCallback) => void;

declare global {
  interface Window {
    /**
     * Carries out actions of the page bridge. In a nested view it passes them on to the room's function of this name.
     */
    h5PluginAction?: PluginAction;
    /** The name under which the client calls a page back. */
    CALLBACK_NATIVE?: (payload: unknown) => void;
    /** The name under which the page bridge listens. */
    NATIVE_CALLBACK?: (payload: unknown) => void;
  }
}
