import { useState } from 'react';
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { CustomColorPicker } from './custom-color-picker';
import type { GradientReport } from './gradient-state';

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

test.each([
  [['Gradient', 'Close'], ['#0090FF']],
  [['Gradient', 'Color', 'Close'], []],
])('a picker that is closed within a frame of its last edit (%j) reports %j', async (buttons, colors) => {
  const reported: string[] = [];
  await render(<Field onGradientChange={({ color }) => reported.push(color)} />);
  for (const name of buttons) {
    const button = page.getByRole('button', { name, exact: true }).element() as HTMLElement;
    button.click();
    // The page renders, and no frame passes.
    await Promise.resolve();
  }
  await expect.poll(() => page.getByRole('dialog').query()).toBeNull();
  expect(reported).toEqual(colors);
});
