/*
 * Asks for a preset's name, hands the trimmed text to onSave and closes the panel. The text stays
 * in the input element and is read on submit through the ref. Escape closes the form without
 * saving, except during IME composition, where that key belongs to the input method.
 */
import { type FormEvent, useEffect, useRef, useState } from 'react';
import { Button } from '#ui-kit/buttons/button.tsx';
import { TextField } from '#ui-kit/fields/text-field.tsx';
import type { AreaOverlay } from '../area-overlay-store';
import styles from './preset-name-panel.module.css';
import { closePresetPanel } from './preset-panel';

interface PresetNamePanelProps {
  overlay: AreaOverlay;
  isLeaving: boolean;
  onSave: (name: string) => void;
}

/** Form to store the selected area under a name. */
export function PresetNamePanel({ overlay, isLeaving, onSave }: PresetNamePanelProps) {
  const input = useRef<HTMLInputElement>(null);
  // Cleared when the row's animation ends, so that another refusal sets the attribute anew.
  const [isRefused, setRefused] = useState(false);
  // The empty dependency list limits this to mounting.
  useEffect(() => input.current?.focus(), []);

  const save = (event: FormEvent<HTMLFormElement>) => {
    // Otherwise the browser would submit the form itself and load a page.
    event.preventDefault();
    // "  Left half " becomes "Left half", and a name of mere spaces is refused as empty.
    const name = input.current!.value.trim();
    if (name === '') {
      setRefused(true);
      input.current!.focus();
      return;
    }
    onSave(name);
    closePresetPanel(overlay);
  };

  return (
    <form className={styles.panel} data-leaving={isLeaving ? '' : undefined} inert={isLeaving} onSubmit={save}>
      <div className={styles.row} data-refused={isRefused ? '' : undefined} onAnimationEnd={() => setRefused(false)}>
        <TextField
          ref={input}
          className={styles.name}
          placeholder="Name the preset..."
          aria-label="Name of the preset"
          aria-invalid={isRefused}
          onKeyDown={({ key, nativeEvent }) =>
            key === 'Escape' && !nativeEvent.isComposing && closePresetPanel(overlay)
          }
        />
        <Button type="submit" className={styles.save}>
          Save Preset
        </Button>
      </div>
    </form>
  );
}
