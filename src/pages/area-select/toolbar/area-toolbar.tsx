/*
 * Shows the four coordinate fields, the preset button and whichever preset panel the overlay state
 * names. The fields work in display coordinates, while saving a preset passes on the original page
 * rectangle, so no conversion gets into the stored area. A panel that is closing is still
 * rendered, with isLeaving set, until the state drops it.
 */
import { BookmarkPlus, LayoutGridCircles } from 'lucide-react';
import type { PageRectangle } from '#contracts/base/geometry';
import { IconButton } from '#ui-kit/buttons/icon-button.tsx';
import { Divider } from '#ui-kit/layout/divider.tsx';
import { toDisplayRect } from '../area-geometry';
import { type AreaOverlay, useAreaOverlayState } from '../area-overlay-store';
import styles from './area-toolbar.module.css';
import { CoordinateField } from './coordinate-field';
import { PresetList } from './preset-list';
import { PresetNamePanel } from './preset-name-panel';
import { isPresetPanelOpen, pressPresetButton } from './preset-panel';
import type { AreaPresets } from './use-area-presets';

interface AreaToolbarProps {
  overlay: AreaOverlay;
  selection: PageRectangle;
  presets: AreaPresets;
}

/** Toolbar with the coordinates of the selection and the stored areas. */
export function AreaToolbar({ overlay, selection, presets }: AreaToolbarProps) {
  // This hook supplies the state for rendering, whereas isPresetPanelOpen below reads
  // overlay.state directly.
  const { presetPanel } = useAreaOverlayState(overlay);
  // Each field gets the whole rectangle, because the limit of one coordinate depends on another:
  // the largest x is the display's width minus the area's width.
  const area = toDisplayRect(selection);
  // Decides between two modes of the button: open the list, or go straight to the name form. The
  // list is also hidden when this is false, even if the state still says "list".
  const hasPresets = presets.presets.length > 0;
  // The capital letter is needed, since JSX treats lowercase tags as HTML elements.
  const PresetIcon = hasPresets ? LayoutGridCircles : BookmarkPlus;
  return (
    <>
      <div className={styles.toolbar}>
        <div className={styles.row}>
          <div className={styles.fields}>
            <CoordinateField overlay={overlay} name="x" label="X" area={area} />
            <CoordinateField overlay={overlay} name="y" label="Y" area={area} />
            <Divider vertical className={styles.divider} />
            <CoordinateField overlay={overlay} name="width" label="W" area={area} />
            <CoordinateField overlay={overlay} name="height" label="H" area={area} />
          </div>
          <IconButton
            size={40}
            className={styles.presets}
            title={hasPresets ? 'Area presets' : 'Save as preset'}
            aria-expanded={isPresetPanelOpen(overlay)}
            onClick={() => pressPresetButton(overlay, hasPresets)}
          >
            <span key={String(hasPresets)} className={styles.icon}>
              <PresetIcon size={18} />
            </span>
          </IconButton>
        </div>
        {presetPanel?.kind === 'name' && (
          <PresetNamePanel
            overlay={overlay}
            isLeaving={presetPanel.isLeaving}
            onSave={(name) => presets.save(name, selection)}
          />
        )}
      </div>
      {presetPanel?.kind === 'list' && hasPresets && (
        <PresetList overlay={overlay} isLeaving={presetPanel.isLeaving} presets={presets} />
      )}
    </>
  );
}
