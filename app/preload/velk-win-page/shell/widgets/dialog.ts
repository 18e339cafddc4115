import { type DialogOptions, Dialogv2 } from '@kit/dialog/Dialogv2';

/** The texts are markup. Use lodash's `escape` for whatever comes from a service or a pupil. */
export class $Dialog extends Dialogv2 {
  constructor(private readonly options: DialogOptions & { closeOnLayer?: boolean } = {}) {
    super(options);
  }

  /** Removes the dialog from the page. The next `show` builds it again. */
  override hide(): void {
    super.hide();
    this.dialogWrap?.remove();
    this.dialogWrap = undefined;
  }

  protected override build(): HTMLElement {
    const wrap = super.build();
    wrap.style.zIndex ||= 'var(--layer-dialog)';
    if (this.options.closeOnLayer === true) this.part('quit-layer').addEventListener('click', () => this.hide());
    return wrap;
  }
}
