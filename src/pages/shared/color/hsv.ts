/** Hue, saturation and value, each from 0 to 1. */
export interface Hsv {
  h: number;
  s: number;
  v: number;
}

/** Returns red, green and blue from 0 to 1. Text without three or six digits results in black. */
export function hexToChannels(hex: string): [red: number, green: number, blue: number] {
  const digits = hex.replace('#', '');
  const pairs = digits.length === 3 ? digits.replace(/./g, '$&$&') : digits;
  if (pairs.length !== 6) return [0, 0, 0];
  const channel = (start: number) => (Number.parseInt(pairs.slice(start, start + 2), 16) || 0) / 255;
  return [channel(0), channel(2), channel(4)];
}

export function hexToHsv(hex: string): Hsv {
  const [red, green, blue] = hexToChannels(hex);
  const v = Math.max(red, green, blue);
  const spread = v - Math.min(red, green, blue);
  if (spread === 0) return { h: 0, s: 0, v };
  let sector = (red - green) / spread + 4;
  if (v === red) sector = (green - blue) / spread + (green < blue ? 6 : 0);
  else if (v === green) sector = (blue - red) / spread + 2;
  return { h: sector / 6, s: spread / v, v };
}

/** Converts a hex colour to HSV. Greys have no hue, so they keep the current one. */
export function hexToHsvKeepingHue(hex: string, currentHue: number): Hsv {
  const hsv = hexToHsv(hex);
  return hsv.s === 0 ? { ...hsv, h: currentHue } : hsv;
}

export function hsvToHex(h: number, s: number, v: number): string {
  const sector = Math.floor(6 * h);
  const within = 6 * h - sector;
  const [low, falling, rising] = [v * (1 - s), v * (1 - within * s), v * (1 - (1 - within) * s)];
  const channels = [
    [v, rising, low],
    [falling, v, low],
    [low, v, rising],
    [low, falling, v],
    [rising, low, v],
    [v, low, falling],
  ][sector % 6]!;
  return `#${channels
    .map((channel) =>
      Math.round(255 * channel)
        .toString(16)
        .padStart(2, '0'),
    )
    .join('')}`;
}

export const isHexColor = (text: string | null | undefined): text is string => /^#[\da-f]{6}$/i.test(text ?? '');
