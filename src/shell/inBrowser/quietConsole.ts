/**
 * The browser passes each line of a console on to the client and to the window's document, and does nothing else meanwhile.
 * A stranger who writes there without a pause would stop the class. His workers get this function as text, so it must
 * contain all that it needs.
 */
export function keepFromConsole(): void {
  // `createTask` writes nothing, and its callers need what it returns.
  for (const [name, value] of Object.entries(console))
    if (typeof value === 'function' && name !== 'createTask') Reflect.set(console, name, () => undefined);
  // The browser also writes down each uncaught error that nobody has dealt with. A worker's page does not hear of the other
  // ones either, so only a flood is kept back.
  const { apply } = Reflect;
  const preventDefault = Reflect.get(Event.prototype, 'preventDefault');
  let errorsLeft = 100;
  addEventListener('error', (event) => errorsLeft-- > 0 || apply(preventDefault, event, []), true);
}
