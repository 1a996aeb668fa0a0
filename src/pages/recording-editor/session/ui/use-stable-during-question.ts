import { useState } from 'react';
import { useStore } from '#page-services/store';
import type { EditorSession } from '../editor-session';

/**
 * Returns the value for a dialog. While the question about unsaved work is open, the value stays, because a new dialog
 * would take its keyboard input. Updates of a dialog that is already open are let through.
 */
export function useStableDuringQuestion<Value>(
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
