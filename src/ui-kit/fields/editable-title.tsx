import { clsx } from 'clsx';
import { type CSSProperties, type KeyboardEvent, type SyntheticEvent, useRef, useState } from 'react';
import { Tooltip } from '../menus/tooltip';
import styles from './editable-title.module.css';

export interface EditableTitleProps {
  value: string;
  onSave: (title: string) => Promise<{ ok: boolean; message?: string }>;
  /** Identifies the shown item. If the title changes under the same key, the item was renamed. */
  identityKey?: string;
  editable?: boolean;
  /** False in long lists until the pointer is over the title, since a tooltip costs more than the title itself. */
  hasTooltip?: boolean;
  maxLength?: number;
  className?: string | undefined;
  /** `flex` and `minWidth` apply to the outer box, everything else to the text. */
  style?: CSSProperties;
}

const stopPropagation = (event: SyntheticEvent) => event.stopPropagation();

function selectAll(input: HTMLInputElement | null) {
  input?.focus();
  input?.select();
}

/** A title that can be renamed after a double click. */
export function EditableTitle({
  value,
  onSave,
  identityKey = 'default',
  editable = true,
  hasTooltip = true,
  maxLength = 40,
  className,
  style: { flex, minWidth, ...textStyle } = {},
}: EditableTitleProps) {
  const [isEditing, setIsEditing] = useState(false);
  const [text, setText] = useState('');
  /** The new title, shown until the parent passes it as `value`. */
  const [pendingTitle, setPendingTitle] = useState<string | null>(null);
  const [isSweeping, setIsSweeping] = useState(false);
  const isCommitted = useRef(false);

  const [seen, setSeen] = useState({ identityKey, value });
  if (seen.identityKey !== identityKey || seen.value !== value) {
    const isSameItem = seen.identityKey === identityKey;
    setSeen({ identityKey, value });
    setPendingTitle(null);
    setIsSweeping(isSameItem);
    // Ends editing when another item is shown, because the typed text belongs to the previous item.
    if (!isSameItem) setIsEditing(false);
  }

  // Joins letters with their accents, which file names on disk may store as separate characters. Each pair would count
  // as two.
  const shownTitle = (pendingTitle ?? value).normalize();

  const startEditing = (event: SyntheticEvent) => {
    event.stopPropagation();
    isCommitted.current = false;
    setText(shownTitle);
    setIsEditing(true);
  };

  const commit = async () => {
    if (isCommitted.current) return;
    isCommitted.current = true;
    setIsEditing(false);
    const title = text.trim().normalize();
    if (title === '' || title === shownTitle) return;
    setPendingTitle(title);
    setIsSweeping(true);
    const result = await onSave(title);
    if (result.ok) return;
    setPendingTitle((pending) => (pending === title ? null : pending));
    window.alert(result.message ?? "Couldn't rename.");
  };

  const handleKey = (event: KeyboardEvent) => {
    event.stopPropagation();
    // Ignores Enter and Escape while a character is being composed, because they only end the composition.
    if (event.nativeEvent.isComposing || (event.key !== 'Enter' && event.key !== 'Escape')) return;
    event.preventDefault();
    if (event.key === 'Enter') return commit();
    isCommitted.current = true;
    setIsEditing(false);
  };

  return (
    <span className={styles.box} style={{ flex, minWidth }}>
      {isEditing ? (
        <input
          ref={selectAll}
          className={clsx(styles.text, styles.input, className)}
          style={textStyle}
          aria-label="Name"
          value={text}
          maxLength={Math.max(maxLength, shownTitle.length)}
          onChange={({ target }) => setText(target.value)}
          onKeyDown={handleKey}
          onBlur={commit}
          onClick={stopPropagation}
          onDoubleClick={stopPropagation}
        />
      ) : (
        <Tooltip text={editable && hasTooltip && 'Double-click to rename'}>
          {/* biome-ignore lint/a11y/noStaticElementInteractions: the menus of the items offer renaming to the keyboard */}
          <span
            className={clsx(styles.text, isSweeping && styles.sweep, className)}
            style={textStyle}
            onDoubleClick={editable ? startEditing : undefined}
            onAnimationEnd={() => setIsSweeping(false)}
          >
            {shownTitle}
          </span>
        </Tooltip>
      )}
    </span>
  );
}
