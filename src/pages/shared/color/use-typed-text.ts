import { useState } from 'react';

/** Holds the text of a field that shows a value. The user's text stays until the value changes. */
export function useTypedText(shown: string): [text: string, setText: (text: string) => void] {
  const [typed, setTyped] = useState({ over: shown, text: shown });
  if (typed.over !== shown) setTyped({ over: shown, text: shown });
  return [typed.over === shown ? typed.text : shown, (text) => setTyped({ over: shown, text })];
}
