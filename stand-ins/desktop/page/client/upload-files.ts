import type { Point } from '../../desktop-records';
import type { DesktopConnection } from '../desktop-connection';

/** Copies the person's files to the desktop's machine and returns their paths there. */
export function uploadFiles(files: Iterable<File>): Promise<string[]> {
  return Promise.all(
    [...files].map(async (file) => {
      const response = await fetch(`upload/${encodeURIComponent(file.name)}`, { method: 'PUT', body: file });
      const text = await response.text();
      if (!response.ok) throw new Error(text);
      return text;
    }),
  );
}

/** Uploads files that are dropped on the page, and drops them on the window at that position. */
export function passDrops(
  connection: DesktopConnection,
  toPoint: (event: MouseEvent) => Point,
  signal: AbortSignal,
): void {
  const drop = async (event: DragEvent) => {
    event.preventDefault();
    const files = [...(event.dataTransfer?.files ?? [])];
    const at = toPoint(event);
    if (files.length === 0) return;
    try {
      await connection.call('dropFiles', await uploadFiles(files), at);
    } catch (error) {
      alert(`The files could not be dropped. ${(error as Error).message}`);
    }
  };
  addEventListener('dragover', (event) => event.preventDefault(), { signal });
  addEventListener('drop', drop, { signal });
}
