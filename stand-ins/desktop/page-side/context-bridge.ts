type Api = Record<string, unknown>;

/** The page gets a frozen copy, so that it can't exchange what other scripts call. */
function publish(value: unknown): unknown {
  if (typeof value === 'function') return Object.freeze((...args: unknown[]) => value(...args));
  if (typeof value !== 'object' || value === null) return value;
  if (Array.isArray(value)) return Object.freeze(value.map(publish));
  if (Object.getPrototypeOf(value) !== Object.prototype) return value;
  return Object.freeze(Object.fromEntries(Object.entries(value as Api).map(([key, item]) => [key, publish(item)])));
}

export const contextBridge = {
  exposeInMainWorld(name: string, api: unknown): void {
    if (name in window) throw new Error('Cannot bind an API on top of an existing property on the window object');
    Object.defineProperty(window, name, { value: publish(api), enumerable: true });
  },
};
