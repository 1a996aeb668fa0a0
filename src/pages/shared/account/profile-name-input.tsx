import { type KeyboardEvent, useRef, useState } from 'react';
import { type AccountResult, MAX_NAME_LENGTH } from '#contracts/account/account';
import { TextField } from '#ui-kit/fields/text-field.tsx';
import styles from './account-panel.module.css';
import { NAME_NOT_UPDATED } from './use-account';

interface ProfileNameInputProps {
  label: string;
  value: string;
  allowEmpty?: boolean;
  /** While the name isn't known: what is shown in its place must not be saved with the other one. */
  disabled: boolean;
  onSave: (name: string) => Promise<AccountResult>;
}

/** Saves when it is left, or on Enter. */
export function ProfileNameInput({ label, value, allowEmpty = false, disabled, onSave }: ProfileNameInputProps) {
  /** What the user has typed, until it is saved or given up. */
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
