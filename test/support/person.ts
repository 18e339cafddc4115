// Uses a page as a person would: finds elements by their text, clicks with the real mouse, types with real keys.
// Each step waits until it is possible.
import type { Client } from './client';

/** The whole text, label or placeholder of an element. With a role, only elements of that role count. */
export type Target = string | { role: keyof typeof roles; name: string };

const roles = {
  button: 'button, input[type=button], input[type=submit]',
  link: 'a[href]',
  textbox: 'input, textarea',
  checkbox: 'input[type=checkbox]',
  heading: 'h1, h2, h3, h4',
  tab: '[role=tab]',
};

/** Runs in the page. Returns the middle of the first such element that is visible, enabled and not covered. */
function reach(selector: string, name: string): { x: number; y: number } | null {
  const says = (element: HTMLElement): boolean =>
    [element.innerText, element.ariaLabel, element.getAttribute('placeholder')].some((text) => text?.trim() === name);
  const named = [...document.querySelectorAll<HTMLElement>(selector)].filter(says);
  for (const element of named.filter((one) => !named.some((inner) => inner !== one && one.contains(inner)))) {
    if (!element.checkVisibility({ visibilityProperty: true }) || element.closest(':disabled')) continue;
    element.scrollIntoView({ block: 'nearest', behavior: 'instant' });
    const { left, top, width, height } = element.getBoundingClientRect();
    const [x, y] = [left + width / 2, top + height / 2];
    if (element.contains(document.elementFromPoint(x, y))) return { x, y };
  }
  return null;
}

export class Person {
  /** `page` is the number of a window's own page or of a view's. */
  constructor(
    private readonly client: Client,
    private readonly page: number,
    /** The longest that a step may take, in milliseconds, if the usual limit is too short. */
    private readonly patience?: number,
  ) {}

  /** The whole text of the page. */
  reads = async (): Promise<string> => String(await this.client.run(this.page, 'document.body.innerText'));

  async sees(text: string): Promise<void> {
    await this.client.waitFor(async () => {
      const shown = await this.reads();
      if (!shown.includes(text)) throw new Error(`"${text}" is not in: ${shown}`);
      return true;
    }, this.patience);
  }

  async clicks(target: Target): Promise<void> {
    const [selector, name] =
      typeof target === 'string' ? ['body *', target] : [`${roles[target.role]}, [role=${target.role}]`, target.name];
    const code = `(${String(reach)})(...${JSON.stringify([selector, name])})`;
    const place = await this.client.waitFor(async () => {
      const middle = (await this.client.run(this.page, code)) as ReturnType<typeof reach>;
      if (!middle) throw new Error(`"${name}" cannot be clicked in: ${await this.reads()}`);
      const place = await this.inWindow(middle);
      // The browser looks for the target in the last picture that it has drawn. Pages that are not in it get no mouse.
      await this.client.do('mouse', { ...place, type: 'move' });
      // A window that is still changing its size moves the element.
      const isUnderMouse = `((now) => now?.x === ${middle.x} && now.y === ${middle.y} &&
        document.elementFromPoint(now.x, now.y).matches(':hover'))(${code})`;
      return (await this.client.run(this.page, isUnderMouse)) ? place : null;
    }, this.patience);
    await this.client.do('mouse', place);
  }

  /**
   * For when a window has just appeared, or an overlay has just gone: the browser loses a click that comes a few
   * milliseconds later. No person is that fast, so this one is repeated.
   */
  async clicksAtOnce(target: Target): Promise<void> {
    await this.client.waitFor(async () => {
      const listener = '() => (hasClick = true), { capture: true, once: true }';
      await this.client.run(this.page, `hasClick = false; addEventListener('click', ${listener})`);
      await this.clicks(target);
      // A page that the click has closed, or that has been loaded again, does not know.
      return (await this.client.run(this.page, 'window.hasClick').catch(() => undefined)) !== false;
    }, this.patience);
  }

  /** Types into the field with this label or placeholder. */
  async types(field: string, text: string): Promise<void> {
    await this.clicks({ role: 'textbox', name: field });
    await this.client.waitFor(() => this.client.run(this.page, 'document.activeElement.matches("input, textarea")'));
    for (const key of text) await this.client[/[a-z\d]/i.test(key) ? 'press' : 'type'](this.page, key);
  }

  private async inWindow({ x, y }: { x: number; y: number }): Promise<{ window: number; x: number; y: number }> {
    for (const { id, pageId, views } of await this.client.windows()) {
      const corner = pageId === this.page ? { x: 0, y: 0 } : views.find((view) => view.pageId === this.page)?.bounds;
      if (corner) return { window: id, x: corner.x + x, y: corner.y + y };
    }
    throw new Error(`page ${this.page} is in no window`);
  }
}
