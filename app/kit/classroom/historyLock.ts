import { write } from './log';

const pushThisPage = (): void => history.pushState(null, '', document.URL);

function stay(): void {
  write('[handleHistory]:走进了历史', history.length, document.URL);
  pushThisPage();
}

/** From now on going back leads to this page again. */
export function handleHistory(): void {
  write('[handleHistory]:document.URL', document.URL);
  pushThisPage();
  addEventListener('popstate', stay);
}
