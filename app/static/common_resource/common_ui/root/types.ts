import type { Component } from 'vue';
import type { OverlayParams } from '@kit/overlays/types';
import type { RenderedKind } from './options';

export type Components = Partial<Record<RenderedKind, () => Promise<{ default: Component }>>>;

export interface Notices {
  openCommonUIDialog: (request: OverlayParams) => unknown;
  /** All of them without a name. Answers the name when one of that name was open. */
  closeCommonUIDialogs: (componentName?: string) => string | undefined;
  showCommonUIToast: (request: OverlayParams) => unknown;
}
