import { settings } from '../settings';

const alphabets: Partial<Record<string, string>> & { nomal: string } = {
  nomal: 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/=',
  krv: settings.phoneAlphabet,
};

const translate = (text: string, from: string, to: string): string =>
  [...text].map((symbol) => to[from.indexOf(symbol)]).join('');

/** Base64 with an alphabet of its own: 64 symbols and a pad symbol. */
export class AlphabetCodec {
  private alphabet = alphabets.nomal;

  constructor(name = 'nomal') {
    this.setcode(name);
  }

  /** Takes an alphabet's name, or the 65 symbols themselves. */
  setcode(name: string): void {
    const alphabet = alphabets[name] ?? name;
    this.alphabet = alphabet.length === 65 ? alphabet : alphabets.nomal;
  }

  encode(text: string): string {
    return translate(btoa(String.fromCharCode(...new TextEncoder().encode(text))), alphabets.nomal, this.alphabet);
  }

  decode(text: string): string {
    const bytes = atob(translate(text, this.alphabet, alphabets.nomal));
    return new TextDecoder().decode(Uint8Array.from(bytes, (byte) => byte.charCodeAt(0)));
  }
}
