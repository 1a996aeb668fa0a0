/**
 * Translates the application's URL schemes, which the browser can't load, into addresses of the page server, wherever a
 * page or worker uses one. Scripts that read an address back get the original.
 */
import type { PageSettings } from '../bridge/messages';

type Settings = Pick<PageSettings, 'resourceBases'>;

interface Translation {
  toServer(address: string): string;
  toOriginal(address: string): string;
}

function createTranslation({ resourceBases }: Settings): Translation {
  const bases = Object.entries(resourceBases);
  return {
    toServer(address) {
      // The colon belongs to the comparison, so a scheme `app` doesn't match `apple:`. Without a
      // match, `base` is undefined and the address passes unchanged, as relative ones do.
      const [, base] = bases.find(([scheme]) => address.startsWith(`${scheme}:`)) ?? [];
      return base ? base + encodeURIComponent(address) : address;
    },
    toOriginal(address) {
      const [, base] = bases.find(([, each]) => address.startsWith(each)) ?? [];
      return base ? decodeURIComponent(address.slice(base.length)) : address;
    },
  };
}

/**
 * Redefines a property only where `owner` itself has it; a missing owner or an inherited property
 * is left alone. Spreading the old descriptor keeps its flags, and also its setter when `replace`
 * returns only a getter.
 */
function replaceProperty(
  owner: object | undefined,
  name: string,
  replace: (property: PropertyDescriptor) => PropertyDescriptor,
): void {
  const property = owner && Object.getOwnPropertyDescriptor(owner, name);
  if (property) Object.defineProperty(owner, name, { ...property, ...replace(property) });
}

/** Patches `fetch`, `Request`, `Response` and `XMLHttpRequest`, in pages and workers. */
function translateRequests({ toServer, toOriginal }: Translation): void {
  // A `Request` passes as it is, because the proxy below translated its address at construction.
  const translateInput = (input: RequestInfo | URL) => (input instanceof Request ? input : toServer(String(input)));
  const originalFetch = self.fetch;
  self.fetch = (input, options) => originalFetch.call(self, translateInput(input), options);
  // The proxy shares the original's `prototype`, so `instanceof` keeps working, and `newTarget`
  // lets subclasses keep their own.
  self.Request = new Proxy(self.Request, {
    construct: (target, [input, ...rest], newTarget) =>
      Reflect.construct(target, [translateInput(input), ...rest], newTarget),
  });
  for (const owner of [Request.prototype, Response.prototype]) {
    replaceProperty(owner, 'url', ({ get }) => ({
      get(this: unknown) {
        return toOriginal(get?.call(this));
      },
    }));
  }
  const open = XMLHttpRequest.prototype.open as (...args: unknown[]) => void;
  XMLHttpRequest.prototype.open = function (
    this: XMLHttpRequest,
    method: string,
    url: string | URL,
    ...rest: unknown[]
  ) {
    // Forwards only the arguments that were given: an omitted third one means asynchronous,
    // whereas an explicit `undefined` would count as false.
    open.call(this, method, toServer(String(url)), ...rest);
  } as typeof XMLHttpRequest.prototype.open;
}

const ADDRESS_ATTRIBUTES = new Set(['src', 'poster', 'href', 'data']);

function translateElements({ toServer, toOriginal }: Translation): void {
  const properties: [{ prototype: object }, string][] = [
    [HTMLImageElement, 'src'],
    [HTMLImageElement, 'currentSrc'],
    [HTMLMediaElement, 'src'],
    [HTMLMediaElement, 'currentSrc'],
    [HTMLVideoElement, 'poster'],
    [HTMLSourceElement, 'src'],
    [HTMLTrackElement, 'src'],
  ];
  for (const [{ prototype }, name] of properties) {
    // `currentSrc` has no setter. Spreading the undefined `set` adds nothing, so the property
    // stays read-only.
    replaceProperty(prototype, name, ({ get, set }) => ({
      get(this: unknown) {
        return toOriginal(get?.call(this));
      },
      ...(set && {
        set(this: unknown, address: unknown) {
          set.call(this, toServer(String(address)));
        },
      }),
    }));
  }
  const { setAttribute, getAttribute } = Element.prototype;
  Element.prototype.setAttribute = function (name, value) {
    setAttribute.call(this, name, ADDRESS_ATTRIBUTES.has(name) ? toServer(String(value)) : value);
  };
  Element.prototype.getAttribute = function (name) {
    const value = getAttribute.call(this, name);
    // Null has to stay null, since it tells the caller that the attribute is missing.
    return value !== null && ADDRESS_ATTRIBUTES.has(name) ? toOriginal(value) : value;
  };
}

export function translateAddresses(settings: Settings): void {
  const translation = createTranslation(settings);
  translateRequests(translation);
  // Workers have neither `document` nor the element classes, so naming `HTMLImageElement` there
  // would throw.
  if (typeof document !== 'undefined') translateElements(translation);
}
