// Names and kinds of the room window's views.

/** Kind of container that sends or reports. `TargetType` has the same texts. */
export const ContainerFlag = {
  BW: 'browserWindow',
  BV: 'browserView',
} as const;
export type ContainerFlag = (typeof ContainerFlag)[keyof typeof ContainerFlag];

export const BrowserViewStatus = {
  HIDE: 'hide',
  SHOW: 'show',
} as const;
export type BrowserViewStatus = (typeof BrowserViewStatus)[keyof typeof BrowserViewStatus];

/** Fixed names of the room window's views. */
export const BrowserViewNameAlias = {
  ROOM: 'room',
  SHULTCONTAINER: 'shultContainer',
  COURSECONTAINER: 'courseContainer',
  VELKIN: 'velkContainer',
  NOBOOK: 'nobookContainer',
  GGB: 'ggbContainer',
} as const;
export type BrowserViewNameAlias = (typeof BrowserViewNameAlias)[keyof typeof BrowserViewNameAlias];

/** Changes to the list of views that belong to the window but were made elsewhere. */
export const RegisterOtherBrowserViewType = {
  ADD: 'ADD',
  DESTORY: 'DESTORY',
  UPDATE: 'UPDATE',
} as const;
export type RegisterOtherBrowserViewType =
  (typeof RegisterOtherBrowserViewType)[keyof typeof RegisterOtherBrowserViewType];

/** Name of the room window in monitoring lines and crash notices. */
export const MainWindowOptions = {
  NAME: 'mainWindow',
} as const;
export type MainWindowOptions = (typeof MainWindowOptions)[keyof typeof MainWindowOptions];

/** Name under which the view manager reports its own failures. */
export const BrowserViewManagerOptions = {
  NAME: 'BVManager',
} as const;
export type BrowserViewManagerOptions = (typeof BrowserViewManagerOptions)[keyof typeof BrowserViewManagerOptions];

/** Phase in which a container has failed. `containerErrorCode` has the text for each. */
export const CatchStatus = {
  INIT: 1,
  DOING: 2,
  EVENT: 3,
} as const;
export type CatchStatus = (typeof CatchStatus)[keyof typeof CatchStatus];

/** Phase that a container has completed. `containerUbsCodeUbs` has the text for each. */
export const SuccessStatus = {
  INIT: 1,
  DOING: 2,
  EVENT: 3,
} as const;
export type SuccessStatus = (typeof SuccessStatus)[keyof typeof SuccessStatus];

/** Named steps of a view's `zIndex`. */
export const BrowserViewZIndex = {
  Zero: 0,
  First: 1000,
  Second: 2000,
  Third: 3000,
  Fourth: 4000,
  Fifth: 5000,
  Sixth: 6000,
  Seventh: 7000,
  Eighth: 8000,
  Nineth: 9000,
  Tenth: 10000,
} as const;
export type BrowserViewZIndex = (typeof BrowserViewZIndex)[keyof typeof BrowserViewZIndex];

/** `UIBV` is an overlay view, which stays above all others. */
export const BrowserViewType = {
  UIBV: 'UIBV',
  COMMONACT: 'COMMONACT',
} as const;
export type BrowserViewType = (typeof BrowserViewType)[keyof typeof BrowserViewType];

/** Event with {id, name} for the pages of a room: the client has taken away an overlay view whose page had failed. */
export const OVERLAY_VIEW_LOST = 'overlayViewLost';
