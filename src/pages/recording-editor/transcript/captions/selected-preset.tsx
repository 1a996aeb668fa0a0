/*
 * Shows the active preset in a row, with a button that opens the list of presets. The draft name,
 * which the parent owns, selects between two forms of the row: null shows the swatch and name, and
 * a string, even an empty one, shows a field to name and save the changed style. Saving or picking
 * resets the draft to null, which brings the first form back.
 */
import { Check, LayoutGrid } from 'lucide-react';
import { useRef, useState } from 'react';
import type { SubtitlePreset } from '#contracts/project/subtitles';
import { IconButton } from '#ui-kit/buttons/icon-button.tsx';
import type { AnchorRect } from '#ui-kit/dialogs/side-modal.tsx';
import { FieldGroup } from '#ui-kit/fields/field-group.tsx';
import { PanelSurface } from '#ui-kit/layout/panel-surface.tsx';
import { MAX_SAVED_SUBTITLE_PRESETS, type SubtitlePresets } from '../../presets/use-subtitle-presets';
import { CaptionPresetList } from './caption-preset-list';
import { CaptionPresetSwatch } from './caption-preset-swatch';
import styles from './captions.module.css';

export interface SelectedPresetProps {
  preset: SubtitlePreset;
  saved: SubtitlePresets;
  /** Name that was typed for a changed style, or null if the style is that of a preset. */
  draftName: string | null;
  onDraftNameChange(name: string | null): void;
  onPick(preset: SubtitlePreset): void;
}

export function SelectedPreset({ preset, saved, draftName, onDraftNameChange, onPick }: SelectedPresetProps) {
  const rowRef = useRef<HTMLDivElement>(null);
  // Position of the row when the list was opened, or null while the list is closed.
  const [listAnchor, setListAnchor] = useState<AnchorRect | null>(null);
  const isFull = saved.presets.length >= MAX_SAVED_SUBTITLE_PRESETS;

  function save(): void {
    // The save button is disabled when the list is full, but the Enter key still gets here, so the
    // limit has to be checked again.
    if (isFull) return;
    // A name of blanks trims to an empty string, which || replaces as it does null. With two saved
    // presets the name becomes "Custom Preset #3".
    const name = draftName?.trim() || `Custom Preset #${saved.presets.length + 1}`;
    // The new id and name come after the spread so that they replace those of the preset the style
    // was based on, which would otherwise share its id with the copy.
    saved.save({ ...preset, id: `custom-${Date.now()}`, name });
    onDraftNameChange(null);
  }

  return (
    <FieldGroup label="Selected Preset">
      <PanelSurface ref={rowRef} className={styles.selected}>
        {draftName === null ? (
          <>
            <CaptionPresetSwatch preset={preset} />
            <span className={styles.name}>{preset.name}</span>
          </>
        ) : (
          <>
            <input
              className={styles.nameInput}
              aria-label="Preset name"
              placeholder="New preset..."
              autoComplete="off"
              spellCheck={false}
              value={draftName}
              onChange={({ target }) => onDraftNameChange(target.value)}
              onKeyDown={({ key, nativeEvent }) => key === 'Enter' && !nativeEvent.isComposing && save()}
            />
            <IconButton title="Save preset" radius={7} disabled={isFull} onClick={save}>
              <Check size={17} />
            </IconButton>
          </>
        )}
        <IconButton
          title="Caption presets"
          aria-haspopup="dialog"
          radius={7}
          chromeOpacity={0.6}
          onClick={() => setListAnchor(rowRef.current!.getBoundingClientRect())}
        >
          <LayoutGrid size={16} />
        </IconButton>
      </PanelSurface>
      {listAnchor && (
        <CaptionPresetList
          anchorRect={listAnchor}
          savedPresets={saved.presets}
          onRemove={saved.remove}
          onClose={() => setListAnchor(null)}
          onPick={(picked) => {
            onPick(picked);
            // Discards a name typed for the previous style, since the row now has to show the
            // picked preset.
            onDraftNameChange(null);
            setListAnchor(null);
          }}
        />
      )}
    </FieldGroup>
  );
}
