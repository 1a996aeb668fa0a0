/*
 * Offers to generate a transcript and names the speech model that does it. The note, the badge and
 * the button's label depend on whether the model is installed, but the button calls the same
 * `onGenerate` either way.
 */
import { ArrowDownToLine, AudioLines } from 'lucide-react';
import { PrimaryButton } from '#ui-kit/buttons/primary-button.tsx';
import { FieldLabel } from '#ui-kit/fields/field-label.tsx';
import { PanelSurface } from '#ui-kit/layout/panel-surface.tsx';
import { Tooltip } from '#ui-kit/menus/tooltip.tsx';
import styles from './generation.module.css';

/**
 * The opacity repeats every five bars from 0.45 to 0.85, so the bar at index 7 gets 0.65. Heights
 * occur more than once and can't serve as keys, while the index is stable because the list never
 * changes.
 */
const TRANSCRIPT_PROMPT_BARS = [
  8, 14, 22, 12, 28, 18, 10, 24, 32, 16, 26, 12, 20, 30, 14, 24, 18, 10, 28, 20, 12, 24, 16, 8,
].map((height, index) => ({ key: index, style: { height, opacity: 0.45 + 0.1 * (index % 5) } }));

export function GeneratePrompt({ isInstalled, onGenerate }: { isInstalled: boolean; onGenerate(): void }) {
  // `data-installed` is left out rather than set to false, so styles can test for its presence.
  return (
    <section className={styles.column} aria-label="Transcript">
      <FieldLabel tone="muted">Transcript</FieldLabel>
      <PanelSurface className={styles.card}>
        <div className={styles.model}>
          <span className={styles.tile}>
            <AudioLines size={18} />
          </span>
          <span className={styles.names}>
            <FieldLabel>Parakeet v3</FieldLabel>
            <span className={styles.note}>{isInstalled ? 'Runs on-device' : '640 MB · Runs on-device'}</span>
          </span>
          {!isInstalled && (
            <Tooltip text="Downloads on first use">
              <span className={styles.badge} role="img" aria-label="Download required">
                <ArrowDownToLine size={13} />
              </span>
            </Tooltip>
          )}
        </div>
        <div className={styles.bars} data-installed={isInstalled || undefined} aria-hidden>
          {TRANSCRIPT_PROMPT_BARS.map(({ key, style }) => (
            <span key={key} style={style} />
          ))}
        </div>
      </PanelSurface>
      <PrimaryButton onClick={() => onGenerate()}>
        {isInstalled ? 'Generate Transcript' : 'Download & Generate'}
      </PrimaryButton>
    </section>
  );
}
