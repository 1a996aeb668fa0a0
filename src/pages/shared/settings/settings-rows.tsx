/*
 * Supplies the building blocks of the settings pages: a titled section, a row with text and a
 * control, and ready-made rows for switches, selections and folders. Switch and folder rows are
 * bound to a preference by name: they read it from the page object and send a patch with only the
 * changed keys to updatePreferences. They hold no copy of the value, so what they show follows the
 * preferences passed in.
 */
import { ArrowRight, ChevronDown } from 'lucide-react';
import type { ReactNode } from 'react';
import type { AppPreferences } from '#contracts/application/preferences';
import { formatHomeRelativePath } from '#page-services/media/format-home-relative-path';
import { offeredBridge } from '#page-services/page-bridge';
import { YesNoToggle } from '#ui-kit/buttons/yes-no-toggle.tsx';
import { FieldLabel } from '#ui-kit/fields/field-label.tsx';
import { SelectField, type SelectFieldProps } from '#ui-kit/fields/select-field.tsx';
import styles from './settings-rows.module.css';

export interface SettingsPageProps {
  preferences: AppPreferences;
  /**
   * Takes only the keys to change. The result is typed as unknown, so rows do not depend on what
   * it returns.
   */
  updatePreferences: (patch: Partial<AppPreferences>) => unknown;
  onOpenThirdPartyNotices: () => void;
}

/**
 * Collects the names of the preferences whose type fits Value. With boolean, a true/false
 * preference keeps its name, while a string preference such as globalShortcutStyle becomes never
 * and drops out. Removing optionality keeps undefined out of the resulting union.
 */
type KeyOf<Value> = {
  [Key in keyof AppPreferences]-?: AppPreferences[Key] extends Value ? Key : never;
}[keyof AppPreferences];

/** A group of settings. A line separates it from the next group. */
export const SettingsSection = ({ title, children }: { title?: string; children: ReactNode }) => (
  <section className={styles.section} aria-label={title}>
    {title && <FieldLabel tone="muted">{title}</FieldLabel>}
    {children}
  </section>
);

interface RowText {
  label: string;
  description?: string;
}

export const SettingsRow = ({ label, description, children }: RowText & { children: ReactNode }) => (
  <div className={styles.row}>
    <div className={styles.text}>
      {label}
      {description && <p className={styles.description}>{description}</p>}
    </div>
    {children}
  </div>
);

interface SwitchRowProps extends RowText {
  page: SettingsPageProps;
  setting: KeyOf<boolean>;
  /** Other preferences to change together with this one. */
  alsoSets?: Partial<AppPreferences>;
}

/**
 * Sends both changes in one patch. The entries of alsoSets come last, so they would win if they
 * named the same setting.
 */
export const SwitchRow = ({ page, setting, alsoSets, ...text }: SwitchRowProps) => (
  <SettingsRow {...text}>
    <YesNoToggle
      ariaLabel={text.label}
      value={page.preferences[setting]}
      onChange={(value) => page.updatePreferences({ [setting]: value, ...alsoSets })}
    />
  </SettingsRow>
);

/**
 * The label serves both as the visible text and as the name of the select field. Unlike in the
 * other rows, a description is required.
 */
export const SelectRow = <Value extends string>({
  label,
  description,
  ...field
}: Required<RowText> & SelectFieldProps<Value>) => (
  <SettingsRow label={label} description={description}>
    <div className={styles.select}>
      <SelectField name={label} {...field} />
    </div>
  </SettingsRow>
);

/**
 * The three allowed settings are listed by name because other text preferences are not folders.
 */
interface FolderRowProps extends RowText {
  page: SettingsPageProps;
  setting: 'recordingProjectFolder' | 'captureFolder' | 'captureEditorExportFolder';
  /** Text to show if no folder is chosen. */
  fallback: string;
  dialogTitle: string;
}

export function FolderRow({ page, setting, fallback, dialogTitle, ...text }: FolderRowProps) {
  const folder = page.preferences[setting];
  // If the bridge offers no directory picker, the whole chain is skipped and a click does nothing.
  // The dialog starts in the current folder if there is one. Cancelling, a result without a path
  // and a failed call all leave the preference as it was.
  const choose = () =>
    offeredBridge()
      .showDirectoryPicker?.({ title: dialogTitle, ...(folder && { defaultPath: folder }) })
      .then(({ canceled, filePath }) => !canceled && filePath && page.updatePreferences({ [setting]: filePath }))
      .catch(() => {});
  return (
    <SettingsRow {...text}>
      <button type="button" className={styles.folder} aria-label={dialogTitle} onClick={choose}>
        {/* A long path is truncated at its start, the least informative part. */}
        <span className={styles.path}>
          <bdi>{folder ? formatHomeRelativePath(folder) : fallback}</bdi>
        </span>
        <ChevronDown size={14} />
      </button>
    </SettingsRow>
  );
}

/**
 * Calls onClick without the click event, so callers can pass functions that take optional
 * arguments.
 */
export const SettingsLinkButton = ({ onClick, children }: { onClick: () => void; children: ReactNode }) => (
  <button type="button" className={styles.link} onClick={() => onClick()}>
    {children}
    <ArrowRight size={14} />
  </button>
);

export const SettingsValueChip = ({ children }: { children: ReactNode }) => (
  <span className={styles.chip}>{children}</span>
);
