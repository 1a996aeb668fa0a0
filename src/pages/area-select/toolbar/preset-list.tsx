/*
 * Lists the stored areas, applies one on click and deletes single entries. Rows are addressed by
 * their index, the slot, which the overlay state also uses to mark the selected one, so a deletion
 * has to correct that index. Below the limit, an extra row leads to the name form: it closes this
 * list and names the form as the next panel.
 */
import { BookmarkPlus, SquareDashed, SquareDashedPlus, Trash2 } from 'lucide-react';
import { AREA_PRESET_LIMIT, type AreaPresetRecord } from '#page-services/presets/area-presets';
import { fitInto } from '#render-model/base/fit-into';
import { IconButton } from '#ui-kit/buttons/icon-button.tsx';
import { Divider } from '#ui-kit/layout/divider.tsx';
import { toDisplayRect } from '../area-geometry';
import { type AreaOverlay, useAreaOverlayState } from '../area-overlay-store';
import styles from './preset-list.module.css';
import { closePresetPanel } from './preset-panel';
import type { AreaPresets } from './use-area-presets';

interface PresetListProps {
  overlay: AreaOverlay;
  /**
   * True during the closing animation. It makes the list inert, so that a second click can't apply
   * or delete anything.
   */
  isLeaving: boolean;
  presets: AreaPresets;
}

/**
 * Unpacks the prop, so "presets" means the array in this function.
 */
export function PresetList({ overlay, isLeaving, presets: { presets, remove } }: PresetListProps) {
  const { presetSlot } = useAreaOverlayState(overlay);
  const apply = (preset: AreaPresetRecord, slot: number) => {
    // The slot goes along with the commit, unlike commits from the coordinate fields, which pass
    // none.
    overlay.commit(fitInto(preset, overlay.viewport), slot);
    closePresetPanel(overlay);
  };
  const removeAt = (slot: number) => {
    // The slot comes from mapping this same array, so the entry exists. The array belongs to the
    // current render and keeps its length after the removal, which is why the check below compares
    // with 1 and not 0.
    remove(presets[slot]!.id);
    // Closes the list when its last area is deleted.
    if (presets.length === 1) overlay.update({ presetPanel: null });
    // Adjusts the index of the selected area after an earlier one was deleted.
    if (presetSlot !== null && slot <= presetSlot) {
      // With slot 3 selected, deleting slot 1 gives 2, deleting slot 3 gives null, and deleting
      // slot 5 never gets here.
      overlay.update({ presetSlot: slot === presetSlot ? null : presetSlot - 1 });
    }
  };
  return (
    <div className={styles.list} data-leaving={isLeaving ? '' : undefined} inert={isLeaving}>
      <ul aria-label="Area presets">
        {presets.map((preset, slot) => {
          const { width, height } = toDisplayRect(preset);
          // Drops the mark while the list closes, so that a row just clicked doesn't light up
          // during the animation.
          const isSelected = slot === presetSlot && !isLeaving;
          return (
            <li key={preset.id} className={styles.row} data-selected={isSelected ? '' : undefined}>
              <button
                type="button"
                className={styles.apply}
                aria-current={isSelected}
                onClick={() => apply(preset, slot)}
              >
                <span className={styles.sign}>
                  <SquareDashed size={16} />
                </span>
                <span className={styles.name}>{preset.name}</span>
                <span className={styles.size}>
                  <small>W</small> {Math.round(width)} <small>H</small> {Math.round(height)}
                </span>
              </button>
              <IconButton
                size={28}
                radius={8}
                chromeOpacity={0.6}
                aria-label={`Delete ${preset.name}`}
                onClick={() => removeAt(slot)}
              >
                <Trash2 size={15} />
              </IconButton>
            </li>
          );
        })}
      </ul>
      {presets.length < AREA_PRESET_LIMIT && (
        <>
          <Divider className={styles.divider} />
          <div className={styles.row}>
            <button type="button" className={styles.apply} onClick={() => closePresetPanel(overlay, 'name')}>
              <span className={styles.sign}>
                <SquareDashedPlus size={16} />
              </span>
              <span className={styles.name}>Save New Preset</span>
              <BookmarkPlus size={16} className={styles.hint} />
            </button>
          </div>
        </>
      )}
    </div>
  );
}
