/** Styles that the client adds to a page. They belong to the document: a new document starts without them. */
export class Styles {
  private last = 0;

  constructor(private readonly call: (declaration: string, args: unknown[]) => Promise<void>) {}

  async insert(css: string): Promise<string> {
    const key = `style-${++this.last}`;
    await this.call(
      `function (key, css) {
        const sheet = new CSSStyleSheet();
        sheet.replaceSync(css);
        const sheets = (globalThis.__styles ??= new Map());
        sheets.set(key, sheet);
        document.adoptedStyleSheets = [...document.adoptedStyleSheets, sheet];
      }`,
      [key, css],
    );
    return key;
  }

  async remove(key: string): Promise<void> {
    await this.call(
      `function (key) {
        const sheet = globalThis.__styles?.get(key);
        document.adoptedStyleSheets = document.adoptedStyleSheets.filter((other) => other !== sheet);
      }`,
      [key],
    );
  }
}
