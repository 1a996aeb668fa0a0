type Prototype = Record<string, unknown>;

const destroyedPrototypes = new Map<object, object>();

/** Members that still work on a destroyed object, because listeners may be removed late. */
const USABLE = new Set(['constructor', 'isDestroyed']);

const refuse = () => {
  throw new TypeError('Object has been destroyed');
};

function destroyedPrototypeOf(prototype: object): object {
  const known = destroyedPrototypes.get(prototype);
  if (known) return known;
  const destroyed = Object.create(prototype) as Prototype;
  for (const name of Object.getOwnPropertyNames(prototype)) {
    if (USABLE.has(name)) continue;
    const { value } = Object.getOwnPropertyDescriptor(prototype, name) ?? {};
    Object.defineProperty(destroyed, name, typeof value === 'function' ? { value: refuse } : { get: refuse });
  }
  destroyedPrototypes.set(prototype, destroyed);
  return destroyed;
}

/** Makes every method of the object throw, as on a closed window, except those that must still work. */
export function markDestroyed(object: object): void {
  Object.setPrototypeOf(object, destroyedPrototypeOf(Object.getPrototypeOf(object)));
  for (const [name, value] of Object.entries(object)) {
    if (typeof value === 'function' && !USABLE.has(name)) Object.defineProperty(object, name, { value: refuse });
  }
}
