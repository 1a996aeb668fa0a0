/** Values that cross the bridge unchanged. Binary data isn't copied here, since sending a message copies it. */
const crossesWhole = (value: object) =>
  ArrayBuffer.isView(value) ||
  [ArrayBuffer, Blob, Date, Element, Map, RegExp, Set].some((kind) => value instanceof kind);

function crossFunction(original: (...args: unknown[]) => unknown) {
  return (...args: unknown[]) => {
    try {
      return cross(original(...args.map((argument) => cross(argument))));
    } catch (error) {
      throw cross(error);
    }
  };
}

/** Copies a value for the other side of the bridge: without prototypes, and with only the message of an error. */
function cross(value: unknown, copies = new Map<object, unknown>()): unknown {
  if (typeof value === 'function') return crossFunction(value as () => unknown);
  if (typeof value !== 'object' || value === null) return value;
  const isPlain = Array.isArray(value) || Object.getPrototypeOf(value) === Object.prototype;
  if (!isPlain && crossesWhole(value)) return value;
  if (value instanceof Error) return new Error(value.message);
  if (value instanceof Promise) {
    return value.then(
      (result) => cross(result),
      (error) => Promise.reject(cross(error)),
    );
  }
  if (copies.has(value)) return copies.get(value);
  // Copies with the spread operator, which defines the keys, so that "__proto__" is copied as an ordinary one.
  const copy = (Array.isArray(value) ? value.slice() : { ...value }) as Record<string, unknown>;
  copies.set(value, copy);
  for (const key of Object.keys(copy)) copy[key] = cross(copy[key], copies);
  return copy;
}

/** Freezes what the bridge exposes, so that the page can't replace functions that other scripts call. */
function freeze(value: unknown): unknown {
  if (typeof value !== 'object' && typeof value !== 'function') return value;
  if (value === null || ArrayBuffer.isView(value) || Object.isFrozen(value)) return value;
  for (const item of Object.values(Object.freeze(value))) freeze(item);
  return value;
}

export const contextBridge = {
  exposeInMainWorld(name: string, api: unknown): void {
    if (name in window) throw new Error('Cannot bind an API on top of an existing property on the window object');
    Object.defineProperty(window, name, { value: freeze(cross(api)), enumerable: true });
  },
};
