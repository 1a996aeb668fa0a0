import { type KeyboardEvent, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { letterOfKey } from '#ui-kit/letter-of-key.ts';
import { BarButton, BarDivider, FloatingBar } from './floating-bar';
import styles from './transcript-text.module.css';

interface WordCorrectionProps {
  initialValue: string;
  similarCount: number;
  onSave(text: string, withSimilars: boolean): void;
  onCancel(): void;
  onPreviewSimilars(isPreviewed: boolean): void;
}

/** Text field that replaces a word while it is being corrected. */
export function WordCorrection({
  initialValue,
  similarCount,
  onSave,
  onCancel,
  onPreviewSimilars,
}: WordCorrectionProps) {
  const editorRef = useRef<HTMLSpanElement>(null);
  const [value, setValue] = useState(initialValue);
  /** True after the correction was saved or cancelled. Losing the focus afterwards must not save the text again. */
  const hasEnded = useRef(false);

  // Sets the text without React, which would move the caret.
  useLayoutEffect(() => {
    const element = editorRef.current!;
    element.textContent = initialValue;
    element.focus();
    getSelection()?.collapse(element, element.childNodes.length);
  }, [initialValue]);
  useEffect(() => () => onPreviewSimilars(false), [onPreviewSimilars]);

  function end(finish: () => void): void {
    if (hasEnded.current) return;
    hasEnded.current = true;
    finish();
  }
  const save = (withSimilars = false) =>
    end(() => onSave(editorRef.current!.textContent.replace(/\s+/g, ' '), withSimilars));

  function handleKey(event: KeyboardEvent): void {
    const { key, metaKey, ctrlKey, shiftKey, altKey } = event;
    const savesProject = (metaKey || ctrlKey) && !shiftKey && !altKey && letterOfKey(event) === 's';
    // Passes on only Command+S, with which the editor saves the project, including the corrected word.
    if (!savesProject) event.stopPropagation();
    if (event.nativeEvent.isComposing) return;
    if (savesProject || (key === 'Enter' && event.target === editorRef.current)) save();
    else if (key === 'Escape') end(onCancel);
    else return;
    if (!savesProject) event.preventDefault();
    event.currentTarget.closest<HTMLElement>('[tabindex]')?.focus();
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: handles events of the text field and the bar inside
    <span
      data-correction
      onKeyDown={handleKey}
      onBlur={({ currentTarget, relatedTarget }) => !currentTarget.contains(relatedTarget) && save()}
    >
      {/* biome-ignore lint/a11y/useSemanticElements: an input element can't wrap like a word in a line */}
      <span
        ref={editorRef}
        className={styles.wordEditor}
        role="textbox"
        aria-label="Correct word"
        tabIndex={0}
        contentEditable="plaintext-only"
        spellCheck={false}
        onInput={({ currentTarget }) => setValue(currentTarget.textContent)}
      />
      {value.trim() !== '' && value.trim() !== initialValue.trim() && (
        <span className={styles.correctionBar}>
          <FloatingBar label="Correction">
            <BarButton onClick={() => save()}>Correct</BarButton>
            {similarCount > 0 && (
              <>
                <BarDivider />
                <BarButton
                  onClick={() => save(true)}
                  onPointerEnter={() => onPreviewSimilars(true)}
                  onPointerLeave={() => onPreviewSimilars(false)}
                  onFocus={() => onPreviewSimilars(true)}
                  onBlur={() => onPreviewSimilars(false)}
                >
                  Correct in Similars ({similarCount})
                </BarButton>
              </>
            )}
          </FloatingBar>
        </span>
      )}
    </span>
  );
}
