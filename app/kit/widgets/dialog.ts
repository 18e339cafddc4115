// The modal dialog of the players. It covers only a part of the page, usually the video.
import { Dialogv2 } from '../dialog/Dialogv2';
import { define } from './base/registry';

export class PlayerDialog extends Dialogv2 {
  protected override readonly secondTag = 'i';

  /** Unlike the other dialog, the end of a countdown does not call `closeCallback`. */
  protected override countedDown(): void {
    this.hide();
  }

  protected override build(): HTMLElement {
    const wrap = super.build();
    wrap.classList.add('in-place');
    this.part('icon-close').classList.add('iconfont');
    return wrap;
  }
}

define('win-common:widget/components/dialog/dialog', () => ({ Dialogv2: PlayerDialog }));
