/*
 * Shows the settings sheet of an image or text animation and reports each edit as a complete set
 * of settings. Both modals resolve the stored values into full settings and pass them to a shared
 * sheet, which picks the number fields that suit the animation type. An edit comes back as a
 * patch, is merged into the resolved settings, resolved again and converted to the stored form for
 * `onChange`. No state is kept here, so a new value appears only once the caller passes it back
 * in.
 */
import type { ReactNode } from 'react';
import type {
  StoredImageAnimationSettings,
  StoredTextAnimationSettings,
  TextAnimationUnit,
} from '#contracts/project/animation-settings';
import type { EntranceSettings, EntranceType } from '#render-model/overlays/entrance-animation';
import { resolveImageAnimationSettings } from '#render-model/overlays/image-animation';
import { resolveTextAnimationSettings } from '#render-model/text/text-animation';
import type { AnchorRect } from '#ui-kit/dialogs/side-modal.tsx';
import { FieldGroup } from '#ui-kit/fields/field-group.tsx';
import { listOptions } from '#ui-kit/fields/list-options.ts';
import { SelectField } from '#ui-kit/fields/select-field.tsx';
import { NumberInput } from '#ui-kit/number-fields/number-input.tsx';
import { withDecimals } from '#ui-kit/number-fields/number-steps.ts';
import { PickerSheet } from '../color/picker-sheet';
import { toStoredImageAnimationSettings, toStoredTextAnimationSettings } from './animation-options';
import styles from './overlays.module.css';

interface AnimationModalProps<Stored> {
  animation: string | null | undefined;
  settings: Stored | null | undefined;
  /** Duration in seconds, used if the settings have none. */
  animationDuration?: number | null | undefined;
  /**
   * The duration is also part of the settings. It is passed separately because layers store it in
   * a field of its own as well, and the two must agree.
   */
  onChange: (settings: Required<Stored>, duration: number) => void;
  onClose: () => void;
  anchorRect: AnchorRect;
}

/**
 * Apart from `field`, `decimals` and `types`, these properties are handed to `NumberInput` as they
 * are, so their names must match its props.
 */
interface NumberField {
  field: keyof EntranceSettings;
  label: string;
  unit: string;
  min: number;
  max: number;
  step: number;
  decimals: number;
  /** Types of animation that have this setting. Defaults to all. */
  types?: readonly EntranceType[];
}

/**
 * The order here is the order in the sheet. Delay and duration have no `types` and therefore
 * appear for each animation that shows the sheet. With 'scale', for example, the sheet shows
 * Delay, Animation Time, Y Offset and Scale From; with 'shake', the first two plus Intensity and
 * Frequency.
 */
const NUMBER_FIELDS: readonly NumberField[] = [
  { field: 'delay', label: 'Delay', unit: 's', min: 0, max: 5, step: 0.05, decimals: 2 },
  { field: 'duration', label: 'Animation Time', unit: 's', min: 0.1, max: 5, step: 0.05, decimals: 2 },
  {
    field: 'offsetY',
    label: 'Y Offset',
    unit: 'px',
    min: -200,
    max: 200,
    step: 2,
    decimals: 0,
    types: ['fade', 'blur', 'scale', 'stagger'],
  },
  { field: 'blur', label: 'Blur', unit: 'px', min: 0, max: 40, step: 0.5, decimals: 1, types: ['blur', 'stagger'] },
  { field: 'scaleFrom', label: 'Scale From', unit: 'x', min: 0.4, max: 1.2, step: 0.02, decimals: 2, types: ['scale'] },
  {
    field: 'shakeIntensity',
    label: 'Intensity',
    unit: 'px',
    min: 0,
    max: 40,
    step: 0.5,
    decimals: 1,
    types: ['shake'],
  },
  { field: 'shakeFrequency', label: 'Frequency', unit: 'x', min: 1, max: 12, step: 0.5, decimals: 1, types: ['shake'] },
];

const STAGGER_UNITS = listOptions<TextAnimationUnit>({ word: 'Word', character: 'Character' });

interface AnimationSheetProps {
  resolved: EntranceSettings & { type: EntranceType };
  /**
   * Receives only the field that was edited, such as `{ delay: 0.5 }`. The modal fills in the
   * rest.
   */
  onEdit: (patch: StoredImageAnimationSettings) => void;
  anchorRect: AnchorRect;
  onClose: () => void;
  children?: ReactNode;
}

function AnimationSheet({ resolved, onEdit, anchorRect, onClose, children }: AnimationSheetProps) {
  // 'none' has nothing to set, and without this check the fields without `types` would still be
  // shown.
  if (resolved.type === 'none') return null;
  return (
    <PickerSheet title="Animation settings" side="left" anchorRect={anchorRect} onClose={onClose}>
      <div className={styles.fields}>
        {NUMBER_FIELDS.filter(({ types }) => types?.includes(resolved.type) ?? true).map(
          ({ field, decimals, types: _types, ...input }) => (
            <NumberInput
              key={field}
              {...input}
              value={withDecimals(resolved[field], decimals)}
              onChange={(value) => onEdit({ [field]: value })}
            />
          ),
        )}
        {children}
      </div>
    </PickerSheet>
  );
}

export function ImageAnimationModal({
  animation,
  settings,
  animationDuration,
  onChange,
  ...sheet
}: AnimationModalProps<StoredImageAnimationSettings>) {
  const resolved = resolveImageAnimationSettings(animation, settings, animationDuration);
  const edit = (patch: StoredImageAnimationSettings) => {
    // Starts from the resolved settings rather than the stored ones, so that values which were
    // only defaults are saved too. `animationDuration` isn't needed any more, because `resolved`
    // already contains a duration.
    const next = resolveImageAnimationSettings(animation, { ...resolved, ...patch });
    onChange(toStoredImageAnimationSettings(next), next.duration);
  };
  return <AnimationSheet {...sheet} resolved={resolved} onEdit={edit} />;
}

/**
 * Works like the image modal, but adds two fields for 'stagger' as children of the sheet. They
 * call `edit` directly, since the shared number fields don't cover the unit and the stagger delay.
 */
export function TextAnimationModal({
  animation,
  settings,
  animationDuration,
  onChange,
  ...sheet
}: AnimationModalProps<StoredTextAnimationSettings>) {
  const resolved = resolveTextAnimationSettings(animation, settings, animationDuration);
  const edit = (patch: StoredTextAnimationSettings) => {
    const next = resolveTextAnimationSettings(animation, { ...resolved, ...patch });
    onChange(toStoredTextAnimationSettings(next), next.duration);
  };
  return (
    <AnimationSheet {...sheet} resolved={resolved} onEdit={edit}>
      {resolved.type === 'stagger' && (
        <>
          <FieldGroup label="Animate Per">
            <SelectField
              name="Animate Per"
              options={STAGGER_UNITS}
              value={resolved.unit}
              onChange={(unit) => edit({ unit })}
            />
          </FieldGroup>
          <NumberInput
            label="Stagger Delay"
            unit="s"
            min={0.01}
            max={0.5}
            step={0.01}
            value={withDecimals(resolved.stagger, 2)}
            onChange={(stagger) => edit({ stagger })}
          />
        </>
      )}
    </AnimationSheet>
  );
}
