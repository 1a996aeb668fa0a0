import { type ChangeEvent, type ReactNode, useEffect, useRef, useState } from 'react';
import { messageOf } from '#contracts/base/message-of';
import { InfoDialog } from '#ui-kit/dialogs/info-dialog.tsx';
import { stacking } from '#ui-kit/stacking.ts';
import {
  type ImageImportOptions,
  type ImportedImage,
  importUserImageFile,
  UNLOADABLE_IMAGE,
} from './import-user-image-file';

interface ImageChooser {
  chooseImage: () => void;
  /** The hidden file input and the error dialog. Must be rendered by the caller, outside of any button. */
  imageChooser: ReactNode;
}

export function useImageChooser(
  output: ImageImportOptions['output'],
  onImport: (image: ImportedImage) => void,
): ImageChooser {
  const inputRef = useRef<HTMLInputElement>(null);
  const [refusal, setRefusal] = useState<string | null>(null);

  // The latest callback, which gets the result of an import, since the import takes a moment.
  const latestOnImport = useRef(onImport);
  useEffect(() => {
    latestOnImport.current = onImport;
  });

  const importChosenFile = async ({ target }: ChangeEvent<HTMLInputElement>) => {
    const file = target.files?.[0];
    // Clears the input. Otherwise choosing the same file again wouldn't trigger a change event.
    target.value = '';
    if (!file) return;
    try {
      const image = await importUserImageFile(file, { output });
      latestOnImport.current(image);
    } catch (failure) {
      setRefusal(messageOf(failure) || UNLOADABLE_IMAGE);
    }
  };

  return {
    chooseImage: () => inputRef.current?.click(),
    imageChooser: (
      <>
        <input ref={inputRef} type="file" accept="image/*" hidden onChange={importChosenFile} />
        {refusal && (
          <InfoDialog
            title="Couldn't load image"
            description={refusal}
            zIndex={stacking.dialogOverPicker}
            onClose={() => setRefusal(null)}
          />
        )}
      </>
    ),
  };
}
