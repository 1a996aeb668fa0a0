import { useRef } from 'react';
import type { Rectangle } from '#contracts/base/geometry';
import { useImageChooser } from '#shared/images/use-image-chooser.tsx';
import type { CaptureEditorHandle } from '../controller/capture-editor-handle';

/** Asks for the picture to insert into a box that was drawn with the image tool. */
export function usePictureChooser(editor: CaptureEditorHandle) {
  const pendingBox = useRef<Rectangle | null>(null);
  const { chooseImage, imageChooser } = useImageChooser('data-url', (picture) => {
    const box = pendingBox.current;
    pendingBox.current = null;
    // Discards the picture if the user has left the tool while it was being read.
    if (box && editor.store.getState().activeTool === 'image') editor.addPicture(picture, box);
  });

  function open(box: Rectangle): void {
    pendingBox.current = box;
    chooseImage();
  }

  return { open, elements: imageChooser };
}
