import commonStore from './commonStore';

/** Makes a property of a class an entry of the lesson's data, under the property's name. @offered */
export function propertyDecorator(prototype: object, property: string): void {
  Object.defineProperty(prototype, property, {
    enumerable: true,
    configurable: true,
    get: () => commonStore.getLocalData(property),
    set: (value: unknown) => commonStore.setLocalData(property, value),
  });
}
