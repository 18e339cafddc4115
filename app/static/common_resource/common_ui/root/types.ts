import type { Component } from 'vue';
import type { OverlayParams } from '@kit/overlays/types';
import type { RenderedKind } from './options';

export type Components = Partial<Record<RenderedKind, () => Promise<{ default: Component }>>>;

export interface Notices {
  openCommonUIDialog: (request: OverlayParams) => unknown;
  /** Closes the dialogs of this name, or all. Returns the name if there was such a dialog. */
  closeCommonUIDialogs: (componentName?: string) => string | undefined;
  showCommonUIToast: (request: OverlayParams) => unknown;
}
