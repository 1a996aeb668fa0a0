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

/** Plain text that is typed where it shows, centred on its parent. It takes the focus, with the caret at the end. */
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

  // Not controlled: the text comes back only with the next drawn frame, which would throw the caret to the end.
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
