import { type DialogOptions, Dialogv2 } from '@kit/dialog/Dialogv2';

/** Its texts are markup: what comes from a service or a pupil goes through `escape` of lodash first. */
export class $Dialog extends Dialogv2 {
  constructor(private readonly options: DialogOptions & { closeOnLayer?: boolean } = {}) {
    super(options);
  }

  override show(): void {
    super.show();
    // Or the next press of a key would go to the button that has opened the dialog.
    this.part('quit-dialog').focus();
  }

  /** It leaves the page; the next `show` builds it anew. */
  override hide(): void {
    super.hide();
    this.dialogWrap?.remove();
    this.dialogWrap = undefined;
  }

  protected override build(): HTMLElement {
    const wrap = super.build();
    wrap.style.zIndex ||= 'var(--layer-dialog)';
    Object.assign(this.part('quit-dialog'), { tabIndex: -1 }).style.outline = 'none';
    if (this.options.closeOnLayer === true) this.part('quit-layer').addEventListener('click', () => this.hide());
    return wrap;
  }
}
