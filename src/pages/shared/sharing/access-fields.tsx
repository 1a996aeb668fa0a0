import { Check, X } from 'lucide-react';
import { type Ref, useImperativeHandle, useRef, useState } from 'react';
import { isValidEmail } from '#contracts/account/email-address';
import type { ShareVisibility } from '#contracts/sharing/share-job';
import { IconButton } from '#ui-kit/buttons/icon-button.tsx';
import { SegmentedControl } from '#ui-kit/buttons/segmented-control.tsx';
import { listOptions } from '#ui-kit/fields/list-options.ts';
import { TextField } from '#ui-kit/fields/text-field.tsx';
import styles from './access-fields.module.css';

const VISIBILITY_OPTIONS = listOptions<ShareVisibility>({ public: 'Public', private: 'Private' });

interface VisibilitySwitchProps {
  value: ShareVisibility;
  disabled?: boolean;
  onChange: (visibility: ShareVisibility) => void;
}

export const VisibilitySwitch = (props: VisibilitySwitchProps) => (
  <SegmentedControl options={VISIBILITY_OPTIONS} {...props} />
);

export const ErrorLine = ({ children }: { children: string | null | undefined }) =>
  children ? (
    <p role="alert" className={styles.error}>
      {children}
    </p>
  ) : null;

/** Characters around an email address that was copied from a list of recipients, as in "<ada@example.org>,". */
const MARKS_AROUND_ADDRESS = /^[\s<>,;.]+|[\s<>,;.]+$/g;

export interface ViewerListHandle {
  /** Adds an email address that was typed but not submitted. Returns the complete list, or null after an error. */
  complete: () => Promise<readonly string[] | null>;
}

interface ViewerListProps {
  ref?: Ref<ViewerListHandle>;
  emails: readonly string[];
  /** Text of the field for a new email address. */
  text: string;
  onType: (text: string) => void;
  disabled: boolean;
  /** Called with a new email address in lower case. Returns an error message, or null. */
  onAdd: (email: string) => Promise<string | null> | null;
  onRemove: (email: string) => void;
}

/** List of people with access to a private share, and a field to add someone. */
export function ViewerList({ ref, emails, text, onType, disabled, onAdd, onRemove }: ViewerListProps) {
  const [addError, setAddError] = useState<string | null>(null);

  /** The running request that adds the typed email address. */
  const adding = useRef<Promise<boolean>>(undefined);
  const email = text.replace(MARKS_AROUND_ADDRESS, '').toLowerCase();
  const isComplete = isValidEmail(email);

  async function send(): Promise<boolean> {
    const error = await onAdd(email);
    adding.current = undefined;
    setAddError(error);
    if (error === null) onType('');
    return error === null;
  }

  function add(): void {
    if (disabled || !isComplete) return;
    if (emails.includes(email)) setAddError('This person already has access.');
    else adding.current ??= send();
  }

  useImperativeHandle(ref, () => ({
    async complete() {
      if (email === '' || emails.includes(email)) return emails;
      if (!isComplete) {
        setAddError(`"${text.trim()}" is no email address. Correct it, or clear the field.`);
        return null;
      }
      adding.current ??= send();
      return (await adding.current) ? [...emails, email] : null;
    },
  }));

  return (
    <>
      <div className={styles.adder}>
        {/* Read-only instead of disabled, to keep the focus while an address is being added. */}
        <TextField
          className={styles.field}
          aria-label="Add viewer email"
          placeholder="name@example.com"
          inputMode="email"
          value={text}
          readOnly={disabled}
          onChange={({ target }) => {
            onType(target.value);
            setAddError(null);
          }}
          onKeyDown={(event) => {
            if (event.key !== 'Enter') return;
            event.preventDefault();
            void add();
          }}
        />
        {isComplete && (
          <IconButton
            className={styles.add}
            aria-label="Add viewer"
            size={28}
            radius={6}
            disabled={disabled}
            onClick={add}
          >
            <Check size={16} />
          </IconButton>
        )}
      </div>
      <ErrorLine>{addError}</ErrorLine>
      {emails.length > 0 && (
        <ul className={styles.viewers}>
          {emails.map((email) => (
            <li key={email} className={styles.viewer}>
              <span className={styles.email}>{email}</span>
              <IconButton
                aria-label={`Remove ${email}`}
                size={24}
                radius={6}
                chromeOpacity={0.6}
                disabled={disabled}
                onClick={() => onRemove(email)}
              >
                <X size={14} />
              </IconButton>
            </li>
          ))}
        </ul>
      )}
    </>
  );
}
