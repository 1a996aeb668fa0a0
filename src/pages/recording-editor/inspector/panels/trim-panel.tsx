/*
 * Lets the user type an exact length for a pending trim, then apply or reset it. The trim itself
 * lives in the editor's view state: the length field turns text into seconds, withTrimmedSeconds
 * turns those into a new draft edge, and the result is written back as a patch. Text being typed
 * stays local to the field until blur, Enter or an arrow key commits it. Enter outside the field
 * applies the trim through a listener on the window.
 */
import { type KeyboardEvent, useEffect, useRef, useState } from 'react';
import { PrimaryButton } from '#ui-kit/buttons/primary-button.tsx';
import { SecondaryButton } from '#ui-kit/buttons/secondary-button.tsx';
import { isForPopup } from '#ui-kit/dialogs/is-for-popup.ts';
import { FieldGroup } from '#ui-kit/fields/field-group.tsx';
import { FieldLabel } from '#ui-kit/fields/field-label.tsx';
import { TextField } from '#ui-kit/fields/text-field.tsx';
import { isEditableElement } from '#ui-kit/is-editable-element.ts';
import { FieldRow } from '#ui-kit/layout/stacks.tsx';
import { isComposing } from '#ui-kit/number-fields/typed-number.ts';
import { getActions } from '../../actions/editor-actions';
import { useView } from '../../editor/use-editor-state';
import { InspectorPanel, type PanelProps, SoftDivider } from '../inspector-panel';
import styles from './panels.module.css';
import {
  formatTenths,
  getFullSeconds,
  getTrimmedSeconds,
  keepLengthCharacters,
  withTrimmedSeconds,
} from './trim-length';

const ARROW_STEPS: Partial<Record<string, number>> = { ArrowUp: 1, ArrowDown: -1 };

/** Selector for the inspector's buttons. Enter on one of them must only press the button, and not apply the trim. */
const INSPECTOR_BUTTON = '[aria-label="Inspector"] button';

function TrimLengthField({ seconds, onChange }: { seconds: number; onChange: (seconds: number) => void }) {
  /** Typed text, or null. Leaving the field without typing must not round the length. */
  const [typed, setTyped] = useState<string | null>(null);
  // A ref and not state, because blur() runs the blur handler, and so commit, before the key
  // handler returns. A state change made there wouldn't be visible to commit yet.
  const isDiscarding = useRef(false);
  // NaN when nothing usable has been typed, which commit ignores. Text such as '3.' already counts
  // as 3.
  const typedSeconds = Number.parseFloat(keepLengthCharacters(typed ?? ''));

  // Ends an edit in all cases: clearing the typed text makes the field show the trim's real length
  // again. That may differ from what was typed, since the trim is limited by its footage. The
  // discard flag is reset here so that it affects just one blur.
  function commit(length: number): void {
    if (Number.isFinite(length) && !isDiscarding.current) onChange(length);
    isDiscarding.current = false;
    setTyped(null);
  }

  function handleKey(event: KeyboardEvent<HTMLInputElement>): void {
    // While an input method is composing text, Enter, Escape and the arrows belong to it.
    if (event.nativeEvent.isComposing) return;
    const step = ARROW_STEPS[event.key];
    if (step) {
      event.preventDefault();
      // Steps from the typed number if there is one, otherwise from the current length, and rounds
      // to the tenth that the field displays. A length of 4.96 shows as 5.0, and ArrowUp gives
      // 5.96, stored as 6.
      commit(Number(((Number.isFinite(typedSeconds) ? typedSeconds : seconds) + step).toFixed(1)));
    } else if (event.key === 'Enter' || event.key === 'Escape') {
      // Keeps the key from handlers further up, so Enter commits the length without applying the
      // trim as well.
      event.stopPropagation();
      isDiscarding.current = event.key === 'Escape';
      // Both keys finish through the blur handler, so a length is committed once. With Escape the
      // flag set above makes commit drop it.
      event.currentTarget.blur();
    }
  }

  return (
    <div className={styles.lengthField}>
      <TextField
        aria-label="Trimmed Video Time"
        inputMode="decimal"
        value={typed ?? seconds.toFixed(1)}
        onFocus={({ target }) => target.select()}
        onChange={({ target, nativeEvent }) =>
          setTyped(isComposing(nativeEvent) ? target.value : keepLengthCharacters(target.value))
        }
        onBlur={() => commit(typedSeconds)}
        onKeyDown={handleKey}
      />
      <FieldLabel tone="subtle" className={styles.unit}>
        s
      </FieldLabel>
    </div>
  );
}

/** Shows a pending trim, which the user can apply or reset. */
export function TrimSettingsPanel({ editor }: PanelProps) {
  const { updatePendingTrim, resetTrim } = getActions(editor).segments;
  const { finishPendingWork } = editor;
  const trim = useView(editor, (view) => view.pendingSegmentTrim);

  useEffect(() => {
    const applyOnEnter = (event: globalThis.KeyboardEvent) => {
      const { key, metaKey, ctrlKey, altKey, target } = event;
      // Popups and inspector buttons react to Enter themselves. Without this check, Enter on the
      // Reset button would also apply the trim.
      const hasOwnEnter =
        isForPopup(target) || (target instanceof Element && target.closest(INSPECTOR_BUTTON) !== null);
      // Key combinations are left alone, and so are editable elements, where Enter belongs to the
      // element.
      if (key !== 'Enter' || metaKey || ctrlKey || altKey || hasOwnEnter || isEditableElement(target)) return;
      event.preventDefault();
      finishPendingWork();
    };
    // The listener is on the window, so Enter works wherever the focus is. It must be removed with
    // the panel, or Enter would go on finishing pending work afterwards.
    addEventListener('keydown', applyOnEnter);
    return () => removeEventListener('keydown', applyOnEnter);
  }, [finishPendingWork]);

  if (!trim) return null;
  // Reset names the segment, while Apply finishes whatever work is pending in the editor, the same
  // call as for Enter.
  return (
    <InspectorPanel editor={editor} title="Trim Settings">
      <FieldGroup label="Trimmed Video Time">
        <TrimLengthField
          seconds={getTrimmedSeconds(trim)}
          onChange={(seconds) => updatePendingTrim(withTrimmedSeconds(trim, seconds))}
        />
        <FieldLabel tone="subtle">Full Video Time: {formatTenths(getFullSeconds(trim))}</FieldLabel>
      </FieldGroup>
      <SoftDivider />
      <FieldRow>
        <SecondaryButton onClick={() => resetTrim(trim.segmentId)}>Reset</SecondaryButton>
        <PrimaryButton onClick={finishPendingWork}>Apply</PrimaryButton>
      </FieldRow>
    </InspectorPanel>
  );
}
