/*
 * Renders a list of presets whose rows can be selected, marked as the one to open with, renamed in
 * place or opened for settings, above a button that registers the current preset. The list keeps
 * no copy of the presets: rows report to the callbacks in the props, and the caller is expected to
 * pass the changed list. Local state covers only whether a row is being renamed. Enter, Escape and
 * a click elsewhere all end renaming through the blur handler of the text field.
 */
import { Plus, Settings, Sparkle } from 'lucide-react';
import { type KeyboardEvent, useRef, useState } from 'react';
import { IconButton } from '#ui-kit/buttons/icon-button.tsx';
import { SecondaryButton } from '#ui-kit/buttons/secondary-button.tsx';
import { Tooltip } from '#ui-kit/menus/tooltip.tsx';
import { LONGEST_PRESET_NAME } from './longest-preset-name';
import styles from './presets-settings.module.css';

/**
 * The least that a row needs to know. Callers may pass richer presets, and the type parameter
 * gives them that same type back in `onOpenPresetSettings`.
 */
interface ListedPreset {
  id: string;
  name: string;
  /** Whether this is the built-in preset, which can't be changed. */
  isDefault?: boolean;
}

interface PresetsSettingsProps<Preset extends ListedPreset> {
  presets: readonly Preset[];
  /**
   * Compared with the id of each row, so null or an unknown id highlights no row.
   */
  activePresetId: string | null;
  startupDefaultPresetId: string | null;
  onSelectPreset: (id: string) => void;
  onSetStartupDefaultPreset: (id: string) => void;
  onRegisterPreset: () => void;
  onRenamePreset: (id: string, name: string) => void;
  onOpenPresetSettings: (preset: Preset) => void;
}

export function PresetsSettings<Preset extends ListedPreset>(props: PresetsSettingsProps<Preset>) {
  return (
    <div className={styles.panel}>
      <ul className={styles.list} aria-label="Presets">
        {props.presets.map((preset) => (
          <PresetRow key={preset.id} preset={preset} {...props} />
        ))}
      </ul>
      <SecondaryButton onClick={() => props.onRegisterPreset()}>
        <Plus size={16} />
        Register Current Preset
      </SecondaryButton>
    </div>
  );
}

/**
 * One row of the list. `list` collects the props that belong to the whole list, so the row can
 * compare ids and call the callbacks itself.
 */
function PresetRow<Preset extends ListedPreset>({
  preset,
  ...list
}: PresetsSettingsProps<Preset> & { preset: Preset }) {
  const [isRenaming, setIsRenaming] = useState(false);
  const isActive = preset.id === list.activePresetId;
  const isStartup = preset.id === list.startupDefaultPresetId;
  // The built-in preset can't be clicked while it is the only one, as there is nothing else to
  // choose. With a second preset it becomes a choice like the others.
  const isDisabled = Boolean(preset.isDefault) && list.presets.length === 1;
  const startupLabel = isStartup ? 'Opens with this preset' : 'Open with this preset';
  // Leaves the built-in preset as it is, since the flag then stays false. Double-click and F2 both
  // come through here.
  const startRenaming = () => setIsRenaming(!preset.isDefault);

  return (
    <li className={styles.row} data-active={isActive ? '' : undefined}>
      <Tooltip text={startupLabel}>
        <button
          type="button"
          className={styles.startup}
          aria-label={startupLabel}
          aria-pressed={isStartup}
          disabled={isDisabled}
          onClick={() => list.onSetStartupDefaultPreset(preset.id)}
        >
          <Sparkle size={14} fill="currentColor" />
        </button>
      </Tooltip>
      {isRenaming ? (
        <RenameBox
          name={preset.name}
          onEnd={(name) => {
            // Brings back the name button in every case. An empty name, from Escape or a blank
            // field, is not reported, whereas an unchanged one is.
            setIsRenaming(false);
            if (name) list.onRenamePreset(preset.id, name);
          }}
        />
      ) : (
        <button
          type="button"
          className={styles.name}
          aria-pressed={isActive}
          disabled={isDisabled}
          onClick={() => list.onSelectPreset(preset.id)}
          onDoubleClick={startRenaming}
          onKeyDown={({ key }) => key === 'F2' && startRenaming()}
        >
          {preset.name}
        </button>
      )}
      {!preset.isDefault && (
        <IconButton
          title="Preset settings"
          className={styles.settings}
          size={28}
          chromeOpacity={0.6}
          onClick={() => list.onOpenPresetSettings(preset)}
        >
          <Settings size={16} />
        </IconButton>
      )}
    </li>
  );
}

/**
 * Serves as the ref of the rename field. Being defined outside the component it keeps its
 * identity, so React doesn't call it again on re-renders, which would select the text anew while
 * the user types. On unmount React passes null.
 */
function selectAll(input: HTMLInputElement | null) {
  input?.focus();
  input?.select();
}

/** Text field to rename a preset. `onEnd` is called with the new name, or an empty text to keep the current one. */
function RenameBox({ name, onEnd }: { name: string; onEnd: (name: string) => void }) {
  // A ref instead of state, because `blur()` runs the blur handler at once, before a state change
  // could be rendered.
  const isCancelled = useRef(false);
  const handleKey = (event: KeyboardEvent<HTMLInputElement>) => {
    // While an input method is composing text, Enter and Escape belong to it and must not end the
    // renaming.
    if (event.nativeEvent.isComposing || (event.key !== 'Enter' && event.key !== 'Escape')) return;
    // Keeps the key from enclosing components, where Escape could for instance close a surrounding
    // dialog.
    event.stopPropagation();
    // Must be set before `blur()`, whose handler reads it to choose between the typed name and an
    // empty text.
    isCancelled.current = event.key === 'Escape';
    event.currentTarget.blur();
  };
  return (
    <input
      ref={selectAll}
      className={styles.renameBox}
      aria-label="Preset name"
      defaultValue={name}
      maxLength={LONGEST_PRESET_NAME}
      spellCheck={false}
      onKeyDown={handleKey}
      onBlur={({ target }) => onEnd(isCancelled.current ? '' : target.value.trim())}
    />
  );
}
