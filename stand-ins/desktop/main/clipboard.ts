import type { Clipboard } from 'electron';
import type { ClipboardContent } from '../desktop-records';
import { desktop } from '../desktop-state';
import { NativeImage } from './native-image';

const PNG_FORMATS = ['public.png', 'image/png'];

const content = () => desktop.state.clipboard;
/** One write replaces everything that was there. */
const replace = (next: ClipboardContent) => desktop.change('clipboard', next);

type ClipboardPart = Pick<
  Clipboard,
  | 'writeText'
  | 'readText'
  | 'writeHTML'
  | 'readHTML'
  | 'readBuffer'
  | 'writeBuffer'
  | 'availableFormats'
  | 'clear'
  | 'has'
> &
  Record<'writeImage' | 'readImage' | 'write', unknown>;

export const clipboard = {
  writeText: (text: string) => replace({ text }),
  readText: () => content().text ?? '',
  writeHTML: (html: string) => replace({ html }),
  readHTML: () => content().html ?? '',
  writeImage: (image: NativeImage) => replace({ image: image.toPNG().toString('base64') }),
  readImage(): NativeImage {
    const { image } = content();
    return image ? NativeImage.fromBuffer(Buffer.from(image, 'base64')) : NativeImage.empty();
  },
  write({ text, html, image }: { text?: string; html?: string; image?: NativeImage }): void {
    replace({
      ...(text !== undefined && { text }),
      ...(html !== undefined && { html }),
      ...(image && { image: image.toPNG().toString('base64') }),
    });
  },
  writeBuffer(format: string, buffer: Buffer): void {
    const data = buffer.toString('base64');
    replace({ buffers: { [format]: data }, ...(PNG_FORMATS.includes(format) && { image: data }) });
  },
  readBuffer(format: string): Buffer {
    const { buffers, image } = content();
    const data = buffers?.[format] ?? (PNG_FORMATS.includes(format) ? image : undefined);
    return Buffer.from(data ?? '', 'base64');
  },
  availableFormats(): string[] {
    const { text, html, image, files, buffers } = content();
    return [
      ...(text === undefined ? [] : ['text/plain']),
      ...(html === undefined ? [] : ['text/html']),
      ...(image === undefined ? [] : ['image/png']),
      ...(files ? ['text/uri-list'] : []),
      ...Object.keys(buffers ?? {}),
    ];
  },
  has: (format: string): boolean => clipboard.availableFormats().includes(format),
  clear: () => replace({}),
} satisfies ClipboardPart;
