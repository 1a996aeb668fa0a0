/*
 * Offers the clipboard on top of the shared desktop state, with images held as base64 PNG. A write
 * keeps nothing of the earlier content, so readText returns an empty string after an image is
 * written.
 */
import type { Clipboard } from 'electron';
import type { ClipboardContent } from '../desktop-records';
import { desktop } from '../desktop-state';
import type { NativeImage } from './native-image';

const PNG_FORMATS = ['public.png', 'image/png'];

/** Replaces the whole content of the clipboard. */
const replace = (next: ClipboardContent) => desktop.change('clipboard', next);

export const clipboard = {
  writeText: (text: string) => replace({ text }),
  readText: () => desktop.state.clipboard.text ?? '',
  writeImage: (image: NativeImage) => replace({ image: image.toPNG().toString('base64') }),
  writeBuffer(format: string, buffer: Buffer): void {
    // Throws before replace runs, so a refused format leaves the earlier content in place.
    if (!PNG_FORMATS.includes(format)) throw new Error(`The clipboard here takes no "${format}", only PNG.`);
    replace({ image: buffer.toString('base64') });
  },
} satisfies Pick<Clipboard, 'writeText' | 'readText' | 'writeBuffer'> & Record<'writeImage', unknown>;
