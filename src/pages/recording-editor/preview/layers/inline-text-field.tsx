import { type CSSProperties, useEffect, useRef } from 'react';
import { TEXT_OVERLAY_PLACEHOLDER } from '#render-model/text/text-overlay-style';
import { useTypingHistory } from '#ui-kit/fields/use-typing-history.ts';
import { getActions } from '../../actions/editor-actions';
import type { Editor } from '../../editor/editor';
import styles from './layers.module.css';

interface InlineTextFieldProps {
  editor: Editor;
  label: string;
  text: string;
  placeholder?: string;
  style: CSSProperties;
  onChangeText(text: string): void;
  onStopTyping(): void;
}

/** Text field at the place of the displayed text, centred on its parent. Takes the focus when it appears. */
export function InlineTextField(props: InlineTextFieldProps) {
  const { editor, label, text, placeholder, style, onChangeText, onStopTyping } = props;
  const field = useRef<HTMLTextAreaElement>(null);
  useTypingHistory(field, text);

  useEffect(() => {
    const element = field.current!;
    element.focus({ preventScroll: true });
    const { value } = element;
    // Typing replaces the text of a new layer. Otherwise it goes on at the end.
    element.setSelectionRange(value === TEXT_OVERLAY_PLACEHOLDER ? 0 : value.length, value.length);
  }, []);
  useEffect(() => getActions(editor).transport.beginTypingOnStage(), [editor]);

  // Leaves the text to the browser instead of React. The changed text arrives only with the next frame, and the caret
  // would then jump to the end.
  return (
    <textarea
      ref={field}
      className={styles.field}
      aria-label={label}
      defaultValue={text}
      placeholder={placeholder}
      spellCheck={false}
      style={style}
      onChange={({ target }) => onChangeText(target.value)}
      onBlur={onStopTyping}
      onKeyDown={(event) => {
        if (event.key !== 'Escape' || event.nativeEvent.isComposing) return;
        event.stopPropagation();
        event.currentTarget.blur();
      }}
    />
  );
}
