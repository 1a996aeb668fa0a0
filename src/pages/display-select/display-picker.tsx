/*
 * Sets up the shared target picker for displays: it loads them from the bridge, describes each by
 * label and size in pixels, and sends back the chosen ID.
 */
import type { DisplayInfo } from '#contracts/capture/screen-sources';
import { getPageBridge, offeredBridge } from '#page-services/page-bridge';
import { TargetPicker } from '#shared/target-picker/target-picker.tsx';
import styles from './display-picker.module.css';

/**
 * Converts the logical size into pixels, so 1512 × 982 at a factor of 2 reads 3024 × 1964.
 * Rounding keeps fractional factors from showing decimals.
 */
const sizeOf = ({ width, height, scaleFactor }: DisplayInfo) =>
  `${Math.round(width * scaleFactor)} × ${Math.round(height * scaleFactor)}`;

export function DisplayPicker() {
  return (
    <TargetPicker
      loadTargets={() => getPageBridge().getDisplays()}
      keepsPreviousTargets
      nameOf={(display) => `${display.label}, ${sizeOf(display)}`}
      instruction="Move to a display and click to select it"
      fadeMs={500}
      onPick={({ id }) => getPageBridge().sendDisplaySelection({ displayId: id })}
      onCancel={() => offeredBridge().cancelDisplaySelection?.()}
    >
      {(display) => (
        <>
          <span className={styles.name}>{display.label}</span>
          <span className={styles.size}>{sizeOf(display)}</span>
        </>
      )}
    </TargetPicker>
  );
}
