import type { Protocol } from 'devtools-protocol';

/** Reads a colour written as "#RGB", "#RRGGBB" or, as only Electron does, "#AARRGGBB". */
export function parseWindowColor(text: string): Protocol.DOM.RGBA {
  const digits = text.match(/^#([\da-f]{3}|[\da-f]{6}|[\da-f]{8})$/i)?.[1];
  if (!digits) throw new TypeError(`"${text}" is no window colour. Write it as "#RRGGBB" or "#AARRGGBB".`);
  const long = digits.length === 3 ? digits.replace(/./g, '$&$&') : digits;
  const [alpha, red, green, blue] = (long.length === 6 ? `ff${long}` : long)
    .match(/../g)!
    .map((pair) => Number.parseInt(pair, 16));
  return { r: red!, g: green!, b: blue!, a: alpha! / 255 };
}
