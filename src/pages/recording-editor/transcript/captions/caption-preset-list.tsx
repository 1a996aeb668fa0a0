/*
 * Draws the sheet in which a caption preset is picked: the built-in presets first, then the saved
 * ones with their count against the maximum. Both groups go through the same card function. The
 * component holds no state, so a click reports a preset or an id to the parent, whose props decide
 * what is listed next.
 */
import { X } from 'lucide-react';
import type { SubtitlePreset } from '#contracts/project/subtitles';
import { SUBTITLE_PRESETS } from '#render-model/text/subtitle-presets';
import { PickerSheet } from '#shared/color/picker-sheet.tsx';
import { IconButton } from '#ui-kit/buttons/icon-button.tsx';
import type { AnchorRect } from '#ui-kit/dialogs/side-modal.tsx';
import { FieldLabel } from '#ui-kit/fields/field-label.tsx';
import { Divider } from '#ui-kit/layout/divider.tsx';
import { MAX_SAVED_SUBTITLE_PRESETS } from '../../presets/use-subtitle-presets';
import { CaptionPresetSwatch } from './caption-preset-swatch';
import styles from './captions.module.css';

interface CaptionPresetListProps {
  anchorRect: AnchorRect;
  savedPresets: readonly SubtitlePreset[];
  /**
   * Picking does not call onClose, so the parent has to close the sheet itself if it should go
   * away after a choice.
   */
  onPick(preset: SubtitlePreset): void;
  onRemove(id: string): void;
  onClose(): void;
}

export function CaptionPresetList({ anchorRect, savedPresets, onPick, onRemove, onClose }: CaptionPresetListProps) {
  // The remove button is a sibling of the pick button, because HTML allows no button inside
  // another and a click on it would bubble up into a pick. Keys have to be unique only within a
  // group, since each map call makes its own array.
  const drawCard = (preset: SubtitlePreset, isRemovable: boolean) => (
    <div key={preset.id} className={styles.card}>
      <button type="button" className={styles.pick} onClick={() => onPick(preset)}>
        <CaptionPresetSwatch preset={preset} />
        <span className={styles.name}>{preset.name}</span>
      </button>
      {isRemovable && (
        <IconButton
          className={styles.remove}
          aria-label={`Remove ${preset.name}`}
          size={28}
          radius={6}
          chromeOpacity={0.6}
          onClick={() => onRemove(preset.id)}
        >
          <X size={15} />
        </IconButton>
      )}
    </div>
  );

  return (
    <PickerSheet title="Caption Presets" className={styles.sheet} anchorRect={anchorRect} side="left" onClose={onClose}>
      <div className={styles.list}>
        <FieldLabel tone="muted">Default Presets</FieldLabel>
        {SUBTITLE_PRESETS.map((preset) => drawCard(preset, false))}
        {savedPresets.length > 0 && (
          <>
            <Divider tone="soft" className={styles.listDivider} />
            <div className={styles.listHead}>
              <FieldLabel tone="muted">Saved Presets</FieldLabel>
              <FieldLabel tone="subtle">
                {savedPresets.length}/{MAX_SAVED_SUBTITLE_PRESETS}
              </FieldLabel>
            </div>
            {savedPresets.map((preset) => drawCard(preset, true))}
          </>
        )}
      </div>
    </PickerSheet>
  );
}
