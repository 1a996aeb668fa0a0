import { useState } from 'react';
import { useStore } from '#page-services/store';
import type { EditorSession } from '../editor-session';

/**
 * What a dialog shows. While the question about unsaved work is open, that stays what it was, unless the new value only
 * updates it: a dialog that opens behind the question would take its keys.
 */
export function useBeforeQuestion<Value>(
  { overlays }: Pick<EditorSession, 'overlays'>,
  current: Value,
  isUpdate: (before: Value, current: Value) => boolean = Object.is,
): Value {
  const isAsked = useStore(overlays, ({ answerDiscard }) => answerDiscard !== null);
  const [before, setBefore] = useState({ value: current });
  if (isAsked && !isUpdate(before.value, current)) return before.value;
  if (before.value !== current) setBefore({ value: current });
  return current;
}
