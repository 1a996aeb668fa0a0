/*
 * Shows a dialog for one preset with a name field, tabs supplied by the caller, and buttons to
 * save or delete. It holds only the drafted name, the chosen tab and whether the delete question
 * is open. Saving hands back just the name, and deleting goes through a second dialog that calls
 * `onDelete` once confirmed. Neither closes the dialog from here, so that is up to the caller.
 */
import { Trash2 } from 'lucide-react';
import { type ComponentType, type ReactNode, useState } from 'react';
import { IconButton } from '#ui-kit/buttons/icon-button.tsx';
import { PrimaryButton } from '#ui-kit/buttons/primary-button.tsx';
import { SegmentedControl } from '#ui-kit/buttons/segmented-control.tsx';
import { AppDialog } from '#ui-kit/dialogs/app-dialog.tsx';
import { ConfirmDialog } from '#ui-kit/dialogs/confirm-dialog.tsx';
import { FieldGroup } from '#ui-kit/fields/field-group.tsx';
import { TextField } from '#ui-kit/fields/text-field.tsx';
import { Divider } from '#ui-kit/layout/divider.tsx';
import { PanelColumn } from '#ui-kit/layout/stacks.tsx';
import { stacking } from '#ui-kit/stacking.ts';
import { LONGEST_PRESET_NAME } from './longest-preset-name';
import styles from './preset-settings-modal.module.css';

/**
 * One page of the dialog. The switch between tabs shows only `icon`, so `label` serves as its
 * tooltip and accessible name.
 */
interface PresetTab {
  label: string;
  icon: ComponentType<{ size: number }>;
  content: ReactNode;
}

interface PresetSettingsModalProps {
  presetName: string;
  /** Describes what this kind of preset stores. */
  description: string;
  tabs: readonly PresetTab[];
  /**
   * Selects the narrower layout of 300 instead of 380 and marks the tab content with `data-fills`
   * for the stylesheet.
   */
  isAtLeftEdge?: boolean;
  /** Called with the trimmed name, or with the previous one if the field is empty. */
  onSave: (name: string) => void;
  onDelete: () => void;
  onClose: () => void;
}

/** Dialog to rename, edit or delete a preset. The caller keeps the edits of its tabs until `onSave`. */
export function PresetSettingsModal({
  presetName,
  description,
  tabs,
  isAtLeftEdge = false,
  onSave,
  onDelete,
  onClose,
}: PresetSettingsModalProps) {
  // Takes `presetName` only as its initial value. A caller that shows another preset must remount
  // the dialog, for instance with a new `key`, to get a fresh draft.
  const [name, setName] = useState(presetName);
  // Position in `tabs`, which also serves as the option's value in the switch. If the list gets
  // shorter than this, the content stays empty instead of failing.
  const [tabIndex, setTabIndex] = useState(0);
  const [isAskingToDelete, setIsAskingToDelete] = useState(false);

  const tabOptions = tabs.map(({ label, icon: Icon }, index) => ({
    value: index,
    label: (
      <span className={styles.tab} role="img" aria-label={label} title={label}>
        <Icon size={18} />
      </span>
    ),
  }));

  // The name field accepts a text up to the larger of the limit and one less than the current
  // length. A name of 20 characters gives max(16, 19) = 19, so it can shrink but not grow or stay
  // at 20, while one of 10 gives max(16, 9) = 16. The content is keyed by the tab's index, so
  // switching tabs remounts it and drops any state held inside; edits that should survive have to
  // live in the caller.
  return (
    <AppDialog
      title="Preset settings"
      description={description}
      closeLabel="Close preset settings"
      width={isAtLeftEdge ? 300 : 380}
      isAtLeftEdge={isAtLeftEdge}
      zIndex={stacking.sideModal}
      onClose={onClose}
    >
      <PanelColumn>
        <Divider tone="soft" />
        <FieldGroup label="Preset Name">
          <div className={styles.name}>
            <TextField
              aria-label="Preset Name"
              value={name}
              // Allows shortening a name that is already too long, as in presets of older versions.
              onChange={({ target: { value } }) =>
                value.length <= Math.max(LONGEST_PRESET_NAME, name.length - 1) && setName(value)
              }
            />
            <span className={styles.counter}>{`${name.length}/${LONGEST_PRESET_NAME}`}</span>
          </div>
        </FieldGroup>
        <FieldGroup label="Category">
          <SegmentedControl options={tabOptions} value={tabIndex} onChange={setTabIndex} />
        </FieldGroup>
        <div key={tabIndex} className={styles.content} data-fills={isAtLeftEdge || undefined}>
          {tabs[tabIndex]?.content}
        </div>
        <div className={styles.actions}>
          <IconButton
            title="Delete preset"
            tone="overlay"
            size={44}
            radius="var(--radius-panel)"
            onClick={() => setIsAskingToDelete(true)}
          >
            <Trash2 size={18} />
          </IconButton>
          <PrimaryButton onClick={() => onSave(name.trim() || presetName)}>Save Preset</PrimaryButton>
        </div>
      </PanelColumn>
      {isAskingToDelete && (
        <ConfirmDialog
          title="Delete preset?"
          description={`This will permanently delete “${presetName}”. This action cannot be undone.`}
          confirmLabel="Delete"
          destructive
          onConfirm={onDelete}
          onCancel={() => setIsAskingToDelete(false)}
        />
      )}
    </AppDialog>
  );
}
