import { clipboard, nativeImage } from 'electron';
import { isMac } from './platform';
import { hasPngSignature } from './png-file';
import { runTool } from './programs/run-tool';

const MACOS_PNG_PASTEBOARD_TYPE = 'public.png';
const COPY_FILE_SCRIPT = ['on run argv', '  set the clipboard to POSIX file (item 1 of argv)', 'end run'].join('\n');

export function writePngToClipboard(png: Buffer): void {
  if (hasPngSignature(png)) {
    if (isMac()) {
      // Writes the PNG without decoding it, which would block the main process. macOS converts the picture for other
      // applications.
      clipboard.writeBuffer(MACOS_PNG_PASTEBOARD_TYPE, png);
      return;
    }
    const image = nativeImage.createFromBuffer(png);
    if (!image.isEmpty()) {
      clipboard.writeImage(image);
      return;
    }
  }
  throw new Error('Failed to load image from PNG data.');
}

/** Copies the file itself, so that it can be pasted in the Finder. */
export async function copyFileToClipboard(filePath: string): Promise<void> {
  if (isMac()) await runTool('/usr/bin/osascript', ['-e', COPY_FILE_SCRIPT, '--', filePath]);
  else clipboard.writeText(filePath);
}
