/*
 * Shows which wallpaper effects are on and lets the user switch them and set their strength. The
 * button sums up the enabled effects and reports its own rectangle, which can serve as the anchor
 * of the panel. The panel keeps no effect settings itself: it reports a kind and the changed
 * fields through `onChange`, and `changeWallpaperEffect` can merge these into a complete settings
 * object for the caller to save.
 */
import { Blend, Contrast, Droplet, Grid2x2, Grip, Hash, type LucideIcon, Sparkles } from 'lucide-react';
import { Fragment, useEffect, useState } from 'react';
import type {
  WallpaperEffectName,
  WallpaperEffectSetting,
  WallpaperEffectsSettings,
} from '#contracts/project/background-settings';
import { createWallpaperEffectSeed, DEFAULT_WALLPAPER_EFFECTS } from '#render-model/wallpaper/wallpaper-effects';
import { WALLPAPER_EFFECTS_ERROR_EVENT } from '#render-model/wallpaper/wallpaper-errors';
import { ToggleRow } from '#ui-kit/buttons/toggle-row.tsx';
import { type AnchorRect, raiseAnchor } from '#ui-kit/dialogs/side-modal.tsx';
import { Divider } from '#ui-kit/layout/divider.tsx';
import { InputSlider } from '#ui-kit/number-fields/input-slider.tsx';
import { PickerSheet } from '../color/picker-sheet';
import styles from './background.module.css';

/**
 * Undefined stands for a background without saved effects. The button then counts nothing as
 * enabled, while the panel and `changeWallpaperEffect` fall back to the defaults.
 */
type Effects = WallpaperEffectsSettings | undefined;

/**
 * The order matters twice: it is the order of the rows in the panel, and the first enabled entry
 * is the one that the button names when it shortens its summary.
 */
const WALLPAPER_EFFECT_OPTIONS: readonly { kind: WallpaperEffectName; label: string; icon: LucideIcon }[] = [
  { kind: 'blur', label: 'Blur', icon: Droplet },
  { kind: 'noise', label: 'Noise', icon: Sparkles },
  { kind: 'dither', label: 'Dither', icon: Grip },
  { kind: 'ascii', label: 'ASCII', icon: Hash },
  { kind: 'pixelate', label: 'Pixelate', icon: Grid2x2 },
  { kind: 'monochrome', label: 'Monochrome', icon: Contrast },
];

const PANEL_RAISE_PX = 244;

/**
 * Changes an effect of the wallpaper. Noise gets a seed when it is first switched on, so that every export has the same
 * grain.
 */
export function changeWallpaperEffect(
  effects: Effects,
  kind: WallpaperEffectName,
  patch: Partial<WallpaperEffectSetting>,
) {
  // Saved entries override the defaults kind by kind, so a project that lacks some kinds still
  // gets a complete object. The merge is shallow: a saved entry replaces the default entry as a
  // whole.
  const all = { ...DEFAULT_WALLPAPER_EFFECTS, ...effects };
  const entry = { ...all[kind], ...patch };
  // An existing seed is kept, so the grain stays the same when the amount changes or noise is
  // switched off and on again. The seed goes into `entry`, a fresh copy, which leaves the defaults
  // and the caller's object unchanged.
  if (kind === 'noise' && entry.enabled && typeof entry.seed !== 'number') entry.seed = createWallpaperEffectSeed();
  return { ...all, [kind]: entry };
}

export function WallpaperEffectsButton({
  effects,
  onOpen,
}: {
  effects: Effects;
  /**
   * Gets the button's position in the window, measured at the click. It is a snapshot, which
   * doesn't follow later scrolling.
   */
  onOpen: (anchorRect: DOMRect) => void;
}) {
  const names = WALLPAPER_EFFECT_OPTIONS.filter(({ kind }) => effects?.[kind]?.enabled).map(({ label }) => label);
  // Blur alone gives "Blur", Blur and Noise give "Blur & Noise", and Blur, Noise and ASCII give
  // "Blur & 2 more". Without enabled effects the result is an empty string, which the button below
  // takes as the inactive state.
  const summary = names.length > 2 ? `${names[0]} & ${names.length - 1} more` : names.join(' & ');
  return (
    <button
      type="button"
      className={styles.effectsButton}
      aria-haspopup="dialog"
      data-active={summary ? '' : undefined}
      onClick={({ currentTarget }) => onOpen(currentTarget.getBoundingClientRect())}
    >
      <Blend size={16} />
      <span>
        {summary ? 'Added Effect: ' : 'Add Effects'}
        <strong>{summary}</strong>
      </span>
    </button>
  );
}

interface WallpaperEffectsPanelProps {
  effects: Effects;
  anchorRect: AnchorRect;
  onClose: () => void;
  /**
   * Gets the changed fields, not the complete entry, so the caller has to merge them into the
   * saved effects.
   */
  onChange: (kind: WallpaperEffectName, patch: Partial<WallpaperEffectSetting>) => void;
}

export function WallpaperEffectsPanel({ effects, anchorRect, onClose, onChange }: WallpaperEffectsPanelProps) {
  // Stays until another error event replaces it or the panel is unmounted.
  const [failure, setFailure] = useState<string | null>(null);
  useEffect(() => {
    // The event's detail is the text shown to the user. The same function must be passed for
    // removal, since listeners are matched by identity.
    const show = (event: Event) => setFailure((event as CustomEvent<string>).detail);
    addEventListener(WALLPAPER_EFFECTS_ERROR_EVENT, show);
    return () => removeEventListener(WALLPAPER_EFFECTS_ERROR_EVENT, show);
  }, []);

  return (
    <PickerSheet
      title="Wallpaper Effects"
      className={styles.effectsSheet}
      anchorRect={raiseAnchor(anchorRect, PANEL_RAISE_PX)}
      sideAlignTop
      onClose={onClose}
    >
      {failure && (
        <p role="alert" className={styles.failure}>
          {failure}
        </p>
      )}
      {WALLPAPER_EFFECT_OPTIONS.map(({ kind, label, icon: Icon }, index) => {
        // A kind without a saved entry shows its default values. A missing opacity counts as 100,
        // and the slider for it appears in the ASCII row alone.
        const { enabled, amount, opacity = 100 } = effects?.[kind] ?? DEFAULT_WALLPAPER_EFFECTS[kind];
        const color = enabled ? 'var(--text)' : 'var(--text-muted)';
        return (
          <Fragment key={kind}>
            {index > 0 && <Divider tone="soft" />}
            <ToggleRow
              label={label}
              labelColor={color}
              icon={<Icon size={16} color={enabled ? 'var(--accent)' : color} />}
              enabled={enabled}
              onToggle={() => onChange(kind, { enabled: !enabled })}
            >
              <InputSlider
                name={`${label} amount`}
                value={amount}
                max={100}
                unit="%"
                onChange={(next) => onChange(kind, { amount: next })}
              />
              {kind === 'ascii' && (
                <InputSlider
                  label="Opacity"
                  value={opacity}
                  max={100}
                  unit="%"
                  onChange={(next) => onChange(kind, { opacity: next })}
                />
              )}
            </ToggleRow>
          </Fragment>
        );
      })}
    </PickerSheet>
  );
}
