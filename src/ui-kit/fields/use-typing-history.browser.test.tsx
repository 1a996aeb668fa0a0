/*
 * Types in a browser, by keyboard and by input method, and checks how typing is grouped into undo
 * steps. `markEdits` stands in for the editor, and its call count tells how many steps began.
 */
import { useRef } from 'react';
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { EditMarks } from '../edit-marks';
import { acceptText, composeText } from '../testing/compose-text';
import { useTypingHistory } from './use-typing-history';

function Field() {
  const field = useRef<HTMLTextAreaElement>(null);
  useTypingHistory(field);
  return <textarea ref={field} />;
}

test('what an input method composes belongs to one run of typing', async () => {
  // The returned function does nothing, so the texts expected after Undo come from the history's
  // own assignment to the field.
  const markEdits = vi.fn(() => () => {});
  await render(
    <EditMarks value={markEdits}>
      <Field />
    </EditMarks>,
  );
  const field = page.getByRole('textbox');
  await field.click();
  await userEvent.keyboard('A');
  await composeText('k', 'か', 'かn', 'かんj', 'かんじ');
  await acceptText('漢字');
  await composeText('d', 'で');
  await acceptText('で');
  expect(markEdits).toHaveBeenCalledTimes(1);

  // Moves the cursor, because a composition at another position starts a new undo step.
  await userEvent.keyboard('{Home}');
  await composeText('n', 'に');
  await acceptText('二');
  await expect.element(field).toHaveValue('二A漢字で');
  // The cursor is at 0, not at the run's end, 4, so a second step began.
  expect(markEdits).toHaveBeenCalledTimes(2);
  await userEvent.keyboard('{Meta>}z{/Meta}');
  await expect.element(field).toHaveValue('A漢字で');
  await userEvent.keyboard('{Meta>}z{/Meta}');
  await expect.element(field).toHaveValue('');
});
