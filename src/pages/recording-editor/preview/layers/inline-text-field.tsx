import { type CSSProperties, useEffect, useRef } from 'react';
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

/** Text field at the place of the displayed text, centred on its parent. Takes the focus, with the caret at the end. */
export function InlineTextField(props: InlineTextFieldProps) {
  const { editor, label, text, placeholder, style, onChangeText, onStopTyping } = props;
  const field = useRef<HTMLTextAreaElement>(null);
  useTypingHistory(field, text);

  useEffect(() => {
    const element = field.current!;
    element.focus({ preventScroll: true });
    element.setSelectionRange(element.value.length, element.value.length);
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
