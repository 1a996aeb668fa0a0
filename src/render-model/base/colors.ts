import { clamp } from './numbers';

/** Returns the colour as "#" and six upper-case digits, or the fallback if it is invalid. */
export const normalizeHexColor = (value: string | null | undefined, fallback = '#161616'): string => {
  const digits = typeof value === 'string' ? value.trim().replace(/^#/, '') : '';
  if (/^[\da-f]{6}$/i.test(digits)) return `#${digits.toUpperCase()}`;
  if (/^[\da-f]{3}$/i.test(digits)) return `#${digits.replace(/./g, '$&$&').toUpperCase()}`;
  return fallback;
};

/** Returns a CSS colour with this opacity in percent. */
export const hexToRgba = (value: string | null | undefined, opacity: number, fallback = '#FFFFFF'): string => {
  const color = Number.parseInt(normalizeHexColor(value, fallback).slice(1), 16);
  const alpha = clamp(opacity, 0, 100) / 100;
  return `rgba(${color >> 16}, ${(color >> 8) & 255}, ${color & 255}, ${alpha})`;
};
