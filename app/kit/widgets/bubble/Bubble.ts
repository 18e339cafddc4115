// A hint that points at a part of the page. It is placed only once and lets clicks through.
import { showMarkup } from '../../markup';
import { define } from '../base/registry';
import './bubble.css';

export interface BubbleOptions {
  host: Element | string | null;
  /** May carry formatting. */
  text?: string;
  /** Milliseconds. */
  duration?: number;
  type?: 'live' | 'playback';
}

export class Bubble {
  private readonly element?: HTMLElement;
  private readonly duration: number;
  private end?: number;

  constructor({ host, text = '', duration = 3000, type = 'live' }: BubbleOptions) {
    this.duration = duration;
    const place = (typeof host === 'string' ? document.querySelector(host) : host)?.getBoundingClientRect();
    if (!place) {
      console.warn('invalid host');
      return;
    }
    this.element = document.createElement('div');
    this.element.className = 'win-bubble';
    this.element.setAttribute('role', 'status');
    // The arrow is outside of the text, so it needs another element.
    showMarkup(this.element.appendChild(document.createElement('div')), text);
    const { style } = this.element;
    style.right = `${window.innerWidth - place.right}px`;
    style.bottom = `${window.innerHeight - place.top + (type === 'live' ? 13 : 29)}px`;
    style.setProperty('--arrow-right', `${place.width / 2 - 6}px`);
    document.body.append(this.element);
  }

  show(): void {
    this.element?.classList.add('bubble-fade');
    clearTimeout(this.end);
    this.end = window.setTimeout(() => this.hide(), this.duration);
  }

  hide(): void {
    this.element?.classList.remove('bubble-fade');
  }
}

define('win-common:widget/components/bubble/bubble', () => ({ Bubble }));
