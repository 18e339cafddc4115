// Talks to the client's file manager through an embedded element.
import { createNaClModule, type PluginElement, readAnswer } from '../base/embeds';

type Parameters = Record<string, unknown>;
export type Answers = Record<string, (parameters: never) => void>;

export class FileManager {
  private element?: PluginElement;

  /** `answers` has a function for each callback name that requests use. */
  constructor(private readonly answers: Answers) {}

  post(method: string, parameters: object, callback: string): void {
    // The element is created for the first request.
    this.element ??= createNaClModule({ type: 'download', handler: ({ data }) => this.hear(data) });
    this.element.postMessage?.(JSON.stringify({ method, parameters, callback }));
  }

  private hear(data: string): void {
    const { callback = '', parameters } = readAnswer(data) ?? {};
    if (Object.hasOwn(this.answers, callback))
      (this.answers[callback] as (parameters?: Parameters) => void)(parameters);
  }
}
