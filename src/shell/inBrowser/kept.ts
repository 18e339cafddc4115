// The browser's functions as they were before the page's first script. A page can replace any of them, and also what plain
// code relies on, such as `call` and the iterator of lists. It would then get hold of functions that it must not have.
export const { apply } = Reflect;

/** Returns a function that reads this property of any object with the prototype. */
export function reader<Target extends object, Name extends keyof Target & string>(
  prototype: Target,
  name: Name,
): (target: Target) => Target[Name] {
  const get = Reflect.getOwnPropertyDescriptor(prototype, name)!.get as () => Target[Name];
  return (target) => apply(get, target, []);
}
