// The modal dialog as players show it: over a part of the page, the video most of all.
import { Dialogv2 } from '../dialog/Dialogv2';
import { define } from './base/registry';

export class PlayerDialog extends Dialogv2 {
  protected override readonly secondTag = 'i';

  /** Only the close mark calls the owner. */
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

export const dialogModule = define('win-common:widget/components/dialog/dialog', () => ({ Dialogv2: PlayerDialog }));
