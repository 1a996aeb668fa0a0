import { useState } from 'react';
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { NumberInput } from '../number-fields/number-input';
import { EditorShell } from './editor-shell';

function Editor({ onChange }: { onChange: (value: number) => void }) {
  const [isSelected, setIsSelected] = useState(true);
  return (
    <EditorShell
      rightSidebar={isSelected && <NumberInput label="Scale" unit="%" value={50} onChange={onChange} />}
      canvas={
        <button type="button" onPointerDown={() => setIsSelected(false)}>
          Other layer
        </button>
      }
    />
  );
}

test('a typed number counts when a press takes its panel away', async () => {
  const reported: number[] = [];
  await render(<Editor onChange={(value) => reported.push(value)} />);
  await page.getByRole('spinbutton').fill('75');
  await page.getByRole('button', { name: 'Other layer' }).click();
  expect(reported).toEqual([75]);
});
