/*
 * Provides the rows that switch a layer's animation on and off, choose its type and open its
 * settings. The image and text rows normalise the stored type and give a shared row their options,
 * warning and settings modal. A new type and an edit in the modal both end in one `onChange` call
 * that carries type, duration and settings together. The only local state is the position of the
 * open settings sheet; everything else comes from the layer.
 */
import { type ReactNode, useState } from 'react';
import type { StoredImageAnimationSettings, StoredTextAnimationSettings } from '#contracts/project/animation-settings';
import type { EntranceType } from '#render-model/overlays/entrance-animation';
import {
  type ImageAnimationType,
  normalizeImageAnimationType,
  resolveImageAnimationSettings,
} from '#render-model/overlays/image-animation';
import {
  normalizeTextAnimationType,
  resolveTextAnimationSettings,
  type TextAnimationType,
} from '#render-model/text/text-animation';
import { ToggleRow } from '#ui-kit/buttons/toggle-row.tsx';
import type { AnchorRect } from '#ui-kit/dialogs/side-modal.tsx';
import { SelectFieldWithAction } from '#ui-kit/fields/select-field.tsx';
import type { FieldOption } from '#ui-kit/menus/option-list.tsx';
import { ImageAnimationModal, TextAnimationModal } from './animation-modals';
import {
  getImageAnimationExportWarning,
  getTextAnimationExportWarning,
  IMAGE_ANIMATION_OPTIONS,
  TEXT_ANIMATION_OPTIONS,
  toStoredImageAnimationSettings,
  toStoredTextAnimationSettings,
} from './animation-options';
import styles from './overlays.module.css';

interface AnimationRowProps<Type extends EntranceType> {
  type: Type;
  options: readonly FieldOption<Type>[];
  warning: string | undefined;
  /**
   * 'none' and 'fade' are added to the type because the toggle sends them itself. Switching on
   * always starts with 'fade': a 'blur' animation that is switched off and on again comes back as
   * 'fade'.
   */
  onTypeChange: (type: Type | 'none' | 'fade') => void;
  renderSettings: (sheet: { anchorRect: AnchorRect; onClose: () => void }) => ReactNode;
}

function AnimationRow<Type extends EntranceType>({
  type,
  options,
  warning,
  onTypeChange,
  renderSettings,
}: AnimationRowProps<Type>) {
  // Also tells whether the settings are open: null means closed.
  const [anchorRect, setAnchorRect] = useState<AnchorRect | null>(null);
  const isOn = type !== 'none';
  // Forgets the position once the animation is off. Otherwise the sheet would reopen by itself
  // when the animation is switched on again. Setting state while rendering is fine here, because
  // React renders again at once and the condition is then false.
  if (anchorRect && !isOn) setAnchorRect(null);
  return (
    <ToggleRow label="Animation" enabled={isOn} onToggle={() => onTypeChange(isOn ? 'none' : 'fade')}>
      <SelectFieldWithAction
        name="Animation type"
        options={options.filter(({ value }) => value !== 'none')}
        value={type}
        onChange={onTypeChange}
        showAction
        onActionClick={(rectangle) => setAnchorRect(rectangle)}
      />
      {warning && <p className={styles.warning}>{warning}</p>}
      {anchorRect && renderSettings({ anchorRect, onClose: () => setAnchorRect(null) })}
    </ToggleRow>
  );
}

interface LayerAnimationRowProps<Type, Stored> {
  layer: {
    animation?: string | undefined;
    animationDuration?: number | undefined;
    animationSettings?: Stored | undefined;
  };
  /**
   * All three fields arrive in one call, so the caller can store them as a single change.
   */
  onChange: (fields: { animation: Type; animationDuration: number; animationSettings: Required<Stored> }) => void;
}

/** Controls to switch an image's animation on and off, choose its type and open its settings. */
export function ImageAnimationRow({
  layer,
  onChange,
  keepsSettings = false,
}: LayerAnimationRowProps<ImageAnimationType, StoredImageAnimationSettings> & {
  /** Whether a layer keeps its animation settings when the user chooses another type of animation. */
  keepsSettings?: boolean;
}) {
  // With an empty object, the settings and duration below are undefined, and the resolver starts
  // the new type from its own defaults. The modal still gets the layer's real settings.
  const kept = keepsSettings ? layer : {};
  // The layer's animation is an optional plain string, so it is normalised before it is used to
  // choose an option or saved again.
  const type = normalizeImageAnimationType(layer.animation);
  return (
    <AnimationRow
      type={type}
      options={IMAGE_ANIMATION_OPTIONS}
      warning={getImageAnimationExportWarning(type)}
      onTypeChange={(animation) => {
        // Also runs for 'none', so a layer that is switched off still gets complete settings. The
        // duration is read from the resolved result, which keeps `animationDuration` and
        // `animationSettings.duration` equal.
        const animationSettings = toStoredImageAnimationSettings(
          resolveImageAnimationSettings(animation, kept.animationSettings, kept.animationDuration),
        );
        onChange({ animation, animationDuration: animationSettings.duration, animationSettings });
      }}
      renderSettings={(sheet) => (
        <ImageAnimationModal
          {...sheet}
          animation={layer.animation}
          settings={layer.animationSettings}
          animationDuration={layer.animationDuration}
          onChange={(animationSettings, animationDuration) =>
            onChange({ animation: type, animationDuration, animationSettings })
          }
        />
      )}
    />
  );
}

/** Controls for a text's animation. The settings are kept when the user chooses another type of animation. */
export function TextAnimationRow({
  layer,
  onChange,
}: LayerAnimationRowProps<TextAnimationType, StoredTextAnimationSettings>) {
  const type = normalizeTextAnimationType(layer.animation);
  return (
    <AnimationRow
      type={type}
      options={TEXT_ANIMATION_OPTIONS}
      warning={getTextAnimationExportWarning(type)}
      onTypeChange={(animation) => {
        // Passes on the layer's settings for each type, including 'none'. A delay of 0.5 s is
        // therefore handed to the resolver again when the user goes from 'shake' to 'scale', or
        // switches the animation off and on.
        const animationSettings = toStoredTextAnimationSettings(
          resolveTextAnimationSettings(animation, layer.animationSettings, layer.animationDuration),
        );
        onChange({ animation, animationDuration: animationSettings.duration, animationSettings });
      }}
      renderSettings={(sheet) => (
        <TextAnimationModal
          {...sheet}
          animation={layer.animation}
          settings={layer.animationSettings}
          animationDuration={layer.animationDuration}
          onChange={(animationSettings, animationDuration) =>
            onChange({ animation: type, animationDuration, animationSettings })
          }
        />
      )}
    />
  );
}
