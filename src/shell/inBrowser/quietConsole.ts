/**
 * The browser passes each line of a console on to the client and to the window's document, and does nothing else meanwhile.
 * A stranger who writes there without a pause would stop the class. His workers get this function as text, so it must
 * contain all that it needs.
 */
export function keepFromConsole(): void {
  // Callers need what these two return: a task, which writes nothing, and another console.
  for (const [name, value] of Object.entries(console))
    if (typeof value === 'function' && name !== 'createTask')
      Reflect.set(console, name, () => (name === 'context' ? console : undefined));
  // The browser also writes down uncaught errors that nobody has dealt with. But dealing with those of a worker would keep
  // them from its page. So only a flood is held back.
  const { apply } = Reflect;
  const preventDefault = Reflect.get(Event.prototype, 'preventDefault');
  let errorsLeft = 100;
  for (const name of ['error', 'unhandledrejection'])
    addEventListener(name, (event) => errorsLeft-- > 0 || apply(preventDefault, event, []), true);
}
