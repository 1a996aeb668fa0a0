import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { createSampleEditor } from '../testing/sample-editor';
import { SampleTimeline } from '../timeline/testing/sample-timeline';
import { ContextualSidebar } from './contextual-sidebar';

const NO_PRESETS = { presets: [], save() {}, remove() {} };

test.each([
  ['Text Overlay', ['Hello there']],
  ['Blur Overlay', []],
])('after "%s" the keys are for what was added, not for the menu', async (name, texts) => {
  await page.viewport(1040, 720);
  const { editor, project } = createSampleEditor();
  await render(
    <>
      <SampleTimeline editor={editor} />
      <ContextualSidebar editor={editor} subtitlePresets={NO_PRESETS} />
    </>,
  );
  await page.getByRole('button', { name: 'Add new asset' }).click();
  await page.getByRole('button', { name }).click();
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
  await userEvent.keyboard('Hello there{Enter}{Backspace}');
  expect(project().textOverlays.map(({ text }) => text)).toEqual(texts);
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
});
