/*
 * Runs the picker in a real browser to check when it reports gradient edits, which depends on
 * animation frames and on the order of effects. One wrapper closes the picker by unmounting it.
 * The other plays the part of a document that stores each report, passes it back as a prop and can
 * undo it.
 */
import { useState } from 'react';
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { CustomColorPicker } from './custom-color-picker';
import { DEFAULT_GRADIENT_STATE, type GradientReport, nearestDirectionIndex, toCssAngle } from './gradient-state';

/**
 * Closing removes the picker from the tree, so its cleanup functions run as they do in the app.
 */
function Field({ onGradientChange }: { onGradientChange: (report: GradientReport) => void }) {
  const [isOpen, setIsOpen] = useState(true);
  return (
    isOpen && (
      <CustomColorPicker
        anchorRect={new DOMRect(400, 100, 100, 40)}
        color="#FF0000"
        onColorChange={() => {}}
        onGradientChange={onGradientChange}
        onClose={() => setIsOpen(false)}
      />
    )
  );
}

// Opening the "Gradient" tab counts as an edit, because the document shows no gradient yet;
// closing at once must still report it. In the second row, going back to "Color" drops the waiting
// report.
test.each([
  [['Gradient', 'Close'], ['#0090FF']],
  [['Gradient', 'Color', 'Close'], []],
])('a picker that is closed within a frame of its last edit (%j) reports %j', async (buttons, colors) => {
  const reported: string[] = [];
  await render(<Field onGradientChange={({ color }) => reported.push(color)} />);
  for (const name of buttons) {
    const button = page.getByRole('button', { name, exact: true }).element() as HTMLElement;
    // A direct DOM click takes effect at once, whereas a simulated pointer click could let a frame
    // pass and hide the case under test.
    button.click();
    // Lets the page render without waiting for an animation frame.
    await Promise.resolve();
  }
  await expect.poll(() => page.getByRole('dialog').query()).toBeNull();
  expect(reported).toEqual(colors);
});

/** A picker whose document already contains a gradient. */
function GradientField({ onGradientChange }: { onGradientChange: (report: GradientReport) => void }) {
  const [gradient, setGradient] = useState(DEFAULT_GRADIENT_STATE);
  return (
    <>
      <CustomColorPicker
        anchorRect={new DOMRect(400, 100, 100, 40)}
        color="#FF0000"
        onColorChange={() => {}}
        initialTab="gradient"
        initialGradient={gradient}
        gradientIsActive
        onGradientChange={(report) => {
          onGradientChange(report);
          const directionIndex = nearestDirectionIndex(toCssAngle(report.canvasAngle));
          // Rebuilds the state from the report with fresh ids, as a document that doesn't keep the
          // picker's ids would.
          setGradient({ stops: report.stops.map((stop, index) => ({ ...stop, id: `stop-${index}` })), directionIndex });
        }}
        onClose={() => {}}
      />
      <button type="button" onClick={() => setGradient(DEFAULT_GRADIENT_STATE)}>
        Undo
      </button>
    </>
  );
}

test('a gradient that is undone while its picker is open does not come back with the next edit', async () => {
  const reported: string[] = [];
  await render(<GradientField onGradientChange={({ gradientCss }) => reported.push(gradientCss)} />);
  await page.getByRole('button', { name: 'Reverse gradient' }).click();
  await expect.poll(() => reported).toEqual(['linear-gradient(180deg, #FFFFFF 0%, #0090FF 100%)']);
  // A dispatched event reaches the button even if something lies over it.
  page
    .getByText('Undo')
    .element()
    .dispatchEvent(new MouseEvent('click', { bubbles: true }));
  // Waits until the picker has taken over the undone gradient; rotating earlier would edit the
  // reversed one.
  await expect.element(page.getByRole('textbox', { name: 'Hex color of step 1' })).toHaveValue('0090FF');
  await page.getByRole('button', { name: 'Rotate gradient' }).click();
  // Leaves out the report of the reversal. The undo itself must add none, and the rotation must
  // start from the default: its colours in the first order, and 180 + 45 = 225 degrees.
  await expect.poll(() => reported.slice(1)).toEqual(['linear-gradient(225deg, #0090FF 0%, #FFFFFF 100%)']);
});
