import type { ViewInfo } from '@/enum/views';
import type { EventHandler } from '../classroom/pageApi';
import type { CommonUIEvent, CommonUIProp } from './names';

export type Bounding = ViewInfo['bounding'];

/** An overlay's data. It is sent as JSON, so functions do not reach the overlay. */
export interface OverlayParams extends Record<string, unknown> {
  componentName?: string;
  bounding?: Bounding;
  /** The view was taken over, and may still show something. */
  __reset?: boolean;
}

/** What an overlay tells its opener; the image dialog tells nothing. */
export interface OverlayReport extends Record<string, unknown> {
  componentName?: string;
  type?: string;
}

export type EventRules = Partial<Record<CommonUIEvent, EventHandler<OverlayReport | undefined>>>;

export interface OverlayRequest {
  /** Names the view of a transient overlay, or the component in a resident view. */
  name: string;
  params: OverlayParams;
  bounding?: Bounding;
  url?: string;
  prop?: CommonUIProp;
  eventRules?: EventRules;
}
