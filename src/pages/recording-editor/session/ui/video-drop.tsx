import { Download } from 'lucide-react';
import { useEffect, useState } from 'react';
import type { EditorSession } from '../editor-session';
import styles from './video-drop.module.css';

const carriesFiles = (event: DragEvent) => event.dataTransfer?.types.includes('Files') ?? false;

/** Accepts a video that is dropped anywhere on the window. Shows a hint while files are dragged over the window. */
export function VideoDropLayer({ onFiles }: { onFiles: EditorSession['importVideoFiles'] }) {
  const [isHeldOver, setIsHeldOver] = useState(false);

  useEffect(() => {
    const listening = new AbortController();
    // A drag enters the next element before it leaves the last one, so the entered elements are counted.
    let depth = 0;
    const listen = (type: 'dragenter' | 'dragover' | 'dragleave' | 'drop', handle: (event: DragEvent) => void) => {
      const handleFiles = (event: DragEvent) => {
        if (!carriesFiles(event)) return;
        handle(event);
        event.preventDefault();
        setIsHeldOver(depth > 0);
      };
      window.addEventListener(type, handleFiles, { signal: listening.signal });
    };
    listen('dragenter', () => depth++);
    listen('dragleave', () => {
      depth = Math.max(0, depth - 1);
    });
    listen('dragover', () => {});
    listen('drop', (event) => {
      depth = 0;
      // Ignores a drop that a control for images has handled already.
      if (!event.defaultPrevented) void onFiles([...event.dataTransfer!.files]);
    });
    return () => listening.abort();
  }, [onFiles]);

  if (!isHeldOver) return null;
  return (
    <div className={styles.layer}>
      <span className={styles.icon}>
        <Download size={26} strokeWidth={1.5} />
      </span>
      Drop video to import
    </div>
  );
}
