// The icon of the coins that a pupil earns, with their number. Only one icon of a page shines at a time.
import { define } from '../base/registry';
import './coin.css';
import coinSound from './coin.mp3';

type Target = Element | string;

const REVEAL_MS = 2000;
const SHINE_MS = 1000;
const SHINE_EVERY_MS = 4000;

const timers: { first?: number; loop?: number; end?: number; reveal?: number } = {};

function stop(): void {
  clearTimeout(timers.first);
  clearInterval(timers.loop);
  clearTimeout(timers.reveal);
}

function find(target: Target): Element | null {
  const element = typeof target === 'string' ? document.querySelector(target) : target;
  if (element?.isConnected) return element;
  stop();
  console.warn('selector is not valid');
  return null;
}

export function coinIcon(className = ''): HTMLElement {
  return Object.assign(document.createElement('i'), { className: `credit-coin ${className}`.trim() });
}

function shine(target: Target): void {
  const element = find(target);
  if (!element) return;
  element.classList.add('high-light');
  clearTimeout(timers.end);
  timers.end = window.setTimeout(() => element.classList.remove('high-light'), SHINE_MS);
}

/** Lets the icon shine every four seconds until the target is removed. `delay` postpones the start, in seconds. */
export function loopHighLight(target: Target, delay = 0): void {
  clearTimeout(timers.first);
  clearInterval(timers.loop);
  timers.loop = window.setInterval(() => shine(target), SHINE_EVERY_MS);
  if (delay > 0) timers.first = window.setTimeout(() => shine(target), delay * 1000);
  else shine(target);
}

export function showCreditIcon(target: Target, score: number | string, animate = false): void {
  stop();
  const place = find(target);
  if (!place) return;
  const coin = coinIcon(animate ? 'jump' : '');
  const count = Object.assign(document.createElement('span'), { className: 'credit-count', textContent: `x${score}` });
  place.replaceChildren(coin, count);
  // If the browser refuses to play the sound, the coin still shows.
  if (animate) void new Audio(coinSound).play().catch(() => undefined);
  timers.reveal = window.setTimeout(() => {
    count.classList.add('shown');
    loopHighLight(coin);
  }, REVEAL_MS);
}

define('win-common:widget/components/credit-icon/credit-icon', () => ({ showCreditIcon, loopHighLight }));
