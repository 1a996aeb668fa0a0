import { type KeyboardEvent, useRef, useState } from 'react';
import { type AccountResult, MAX_NAME_LENGTH } from '#contracts/account/account';
import { TextField } from '#ui-kit/fields/text-field.tsx';
import styles from './account-panel.module.css';
import { NAME_NOT_UPDATED } from './use-account';

interface ProfileNameInputProps {
  label: string;
  value: string;
  allowEmpty?: boolean;
  /** True while the name isn't loaded. Otherwise a placeholder such as "Guest" could be saved. */
  disabled: boolean;
  onSave: (name: string) => Promise<AccountResult>;
}

/** Text field for the first or last name. Saves on Enter and when the field loses the focus. */
export function ProfileNameInput({ label, value, allowEmpty = false, disabled, onSave }: ProfileNameInputProps) {
  /** Text that the user has typed but not saved yet. */
  const [draft, setDraft] = useState<string | null>(null);
  const [isSaving, setSaving] = useState(false);
  const isCommitted = useRef(false);

  async function commit(): Promise<void> {
    if (isCommitted.current) return;
    isCommitted.current = true;
    const name = (draft ?? value).trim();
    if (name === value || (name === '' && !allowEmpty)) return setDraft(null);
    setSaving(true);
    const result = await onSave(name);
    setSaving(false);
    setDraft(null);
    if (!result.ok) window.alert(result.message || NAME_NOT_UPDATED);
  }

  function handleKey({ key, currentTarget, nativeEvent }: KeyboardEvent<HTMLInputElement>): void {
    if (nativeEvent.isComposing || (key !== 'Enter' && key !== 'Escape')) return;
    if (key === 'Escape') {
      isCommitted.current = true;
      setDraft(null);
    }
    currentTarget.blur();
  }

  return (
    <TextField
      className={styles.field}
      aria-label={label}
      maxLength={MAX_NAME_LENGTH}
      disabled={disabled || isSaving}
      value={draft ?? value}
      onChange={({ target }) => setDraft(target.value)}
      onFocus={() => {
        isCommitted.current = false;
      }}
      onBlur={commit}
      onKeyDown={handleKey}
    />
  );
}
