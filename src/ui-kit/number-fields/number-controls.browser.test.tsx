/*
 * Runs the number fields in a browser with real key presses, clicks and drags. The `show…` helpers
 * render one controlled field and give back the list of values it has reported, which keeps
 * growing during the test. `typeAnew` then replaces the text, and the tests compare the whole
 * list, so a report too many fails as much as a missing one. Tables cover what the fields share,
 * and single tests cover undo, the steppers, dragging and the list of sizes.
 */
import { expect, onTestFinished, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { isUndoForEditor } from '../is-undo-for-editor';
import { acceptText, composeText } from '../testing/compose-text';
import { renderControlled } from '../testing/render-controlled';
import { DimensionInput, type DimensionInputProps } from './dimension-input';
import { EditableNumberDropdownField } from './editable-number-dropdown-field';
import { InputSlider, type InputSliderProps } from './input-slider';
import { NumberInput, type NumberInputProps } from './number-input';

/**
 * Looked up anew at each use, so one locator serves all tests. It needs exactly one number field
 * on the page.
 */
const box = page.getByRole('spinbutton');

/** Clicks into the field and replaces its content. */
async function typeAnew(keys: string) {
  // With empty `keys` the old text stays, but selected, so that the next input replaces it.
  await box.click();
  await userEvent.keyboard(`{ControlOrMeta>}a{/ControlOrMeta}${keys}`);
}

const showSlider = (value: number, props: Partial<InputSliderProps> = {}) =>
  renderControlled(value, (current, onChange) => <InputSlider {...props} value={current} onChange={onChange} />);

const showNumberInput = (value: number, props: Partial<NumberInputProps> = {}) =>
  renderControlled(value, (current, onChange) => (
    <NumberInput label="Delay" unit="s" {...props} value={current} onChange={onChange} />
  ));

const showDimension = (value: number, props: Partial<DimensionInputProps> = {}) =>
  renderControlled(value, (current, onChange) => <DimensionInput {...props} value={current} onChange={onChange} />);

const showDropdown = (value: number, min: number) =>
  renderControlled(value, (current, onChange) => (
    <EditableNumberDropdownField options={[16, 24, 48]} min={min} value={current} onChange={onChange} />
  ));

// `reports` holds every value passed to `onChange`, in order, and `text` is what the field shows
// at the end. An empty `reports` means that the typed text was dropped or that nothing was typed,
// even if the value is out of bounds, like 250 with a maximum of 200.
test.each([
  { what: 'a slider clamps', show: () => showSlider(50), keys: '500{Enter}', reports: [200], text: '200' },
  {
    what: 'a slider keeps a number beside its steps',
    // Typing only clamps in a slider. Rounding to the step is left to stepping and dragging.
    show: () => showSlider(50, { step: 5 }),
    keys: '13{Enter}',
    reports: [13],
    text: '13',
  },
  { what: 'passing through changes nothing', show: () => showSlider(250), keys: '{Tab}', reports: [], text: '250' },
  { what: 'a slider ignores words', show: () => showSlider(50), keys: 'wide{Tab}', reports: [], text: '50' },
  {
    what: 'a slider refuses one decimal too many',
    // The filter returns the text from before the key, so the 5 never gets into "12.34".
    show: () => showSlider(1, { maxDecimalPlaces: 2 }),
    keys: '12.345{Enter}',
    reports: [12.34],
    text: '12.34',
  },
  {
    what: 'a number input rounds to the decimals of its step',
    // The filter leaves "1.234" by dropping the letter and the second point. Two decimals in 0.05
    // then make it 1.23.
    show: () => showNumberInput(1, { step: 0.05 }),
    keys: '1a.2.34{Enter}',
    reports: [1.23],
    text: '1.23',
  },
  {
    what: 'a number input from 0 up drops a minus',
    show: () => showNumberInput(1),
    keys: '-5{Enter}',
    reports: [5],
    text: '5',
  },
  {
    what: 'a number input takes a minus in front',
    show: () => showNumberInput(1, { min: -200 }),
    keys: '-5-5{Enter}',
    reports: [-55],
    text: '-55',
  },
  {
    what: 'a lone minus counts for nothing',
    // `parseFloat` gives NaN for "-", which is read as null, so the field goes back to its value.
    show: () => showNumberInput(1, { min: -200 }),
    keys: '-{Enter}',
    reports: [],
    text: '1',
  },
  {
    what: 'a dimension ends at 7680',
    show: () => showDimension(9),
    keys: '99999{Enter}',
    reports: [7680],
    text: '7680',
  },
  {
    what: 'a dimension reads the number before its unit',
    // `parseInt` stops at the point, so the number is cut off and not rounded.
    show: () => showDimension(9),
    keys: '12.5px{Tab}',
    reports: [12],
    text: '12',
  },
  {
    what: 'a comma is a decimal point in a number input with decimals',
    show: () => showNumberInput(1, { step: 0.1 }),
    keys: '0,5{Enter}',
    reports: [0.5],
    text: '0.5',
  },
  {
    what: 'a comma is a decimal point in a slider, which counts the digits after it',
    // The filter splits at commas as well as points. The last 5 would be a third decimal and is
    // refused.
    show: () => showSlider(1, { maxDecimalPlaces: 2 }),
    keys: '1,255{Enter}',
    reports: [1.25],
    text: '1.25',
  },
  {
    what: 'a comma separates thousands in a whole number',
    show: () => showDimension(9),
    keys: '1,920{Enter}',
    reports: [1920],
    text: '1920',
  },
  {
    what: 'a whole number ends at a decimal comma',
    // Only a comma before exactly three digits separates thousands. This one becomes a point,
    // where `parseInt` stops.
    show: () => showDimension(9),
    keys: '12,5{Enter}',
    reports: [12],
    text: '12',
  },
  { what: 'a dimension ignores words', show: () => showDimension(9), keys: 'px{Tab}', reports: [], text: '9' },
  {
    what: 'a size has three digits',
    show: () => showDropdown(48, 12),
    keys: '1x234{Enter}',
    reports: [123],
    text: '123',
  },
  {
    what: 'an emptied size is the smallest',
    // `Number('')` is 0, which is clamped to the minimum of 12.
    show: () => showDropdown(48, 12),
    keys: '{Backspace}{Enter}',
    reports: [12],
    text: '12',
  },
])('typing: $what', async ({ show, keys, reports, text }) => {
  const reported = await show();
  await typeAnew(keys);
  expect(reported).toEqual(reports);
  await expect.element(box).toHaveValue(text);
});

// The same text gives different numbers: the slider and the number input keep the fraction, the
// dimension cuts it off, and the size loses its point to the filter, which leaves 125.
test.each([
  ['slider', () => showSlider(50), 12.5],
  ['number input', () => showNumberInput(1, { step: 0.1 }), 12.5],
  ['dimension', () => showDimension(9), 12],
  ['size', () => showDropdown(48, 12), 125],
])('full-width digits that are composed in a %s count when it is left', async (_what, show, number) => {
  const reported = await show();
  await typeAnew('');
  await composeText('１', '１２', 'あ', '１２．５');
  // The full-width text must stay as it is, since changing it now would cancel the composition.
  await expect.element(box).toHaveValue('１２．５');
  await acceptText('１２．５');
  expect(reported).toEqual([]);
  await userEvent.keyboard('{Enter}');
  expect(reported).toEqual([number]);
  await expect.element(box).toHaveValue(String(number));
});

test.each([
  {
    what: 'rounds a typed number to a step',
    // 13 + 5 is 18, and the nearest multiple of 5 is 20.
    show: () => showSlider(50, { step: 5 }),
    keys: '13{ArrowUp}',
    reports: [20],
  },
  {
    what: 'leaves no noise of fractions',
    // 0.2 + 0.1 is 0.30000000000000004 in binary fractions. `roundToStep` cuts it to the one
    // decimal of the step.
    show: () => showSlider(0.2, { step: 0.1 }),
    keys: '{ArrowUp}',
    reports: [0.3],
  },
  {
    what: 'keeps the distance to the steps in a number input',
    // `NumberInput` adds the step without snapping. A slider would go to 0.4 here.
    show: () => showNumberInput(0.33, { step: 0.05 }),
    keys: '{ArrowUp}',
    reports: [0.38],
  },
  {
    what: 'starts from the typed dimension',
    // The typed 41 is only the start of the first step and isn't reported itself.
    show: () => showDimension(9),
    keys: '41{ArrowUp}{ArrowUp}',
    reports: [42, 43],
  },
  { what: 'stays at the smallest size', show: () => showDropdown(48, 12), keys: '12{ArrowDown}', reports: [12] },
])('an arrow key $what', async ({ show, keys, reports }) => {
  const reported = await show();
  await typeAnew(keys);
  expect(reported).toEqual(reports);
});

test.each([
  ['slider', () => showSlider(50)],
  ['number input', () => showNumberInput(50)],
  ['dimension', () => showDimension(50)],
])('the stepper of a %s starts from what was typed, which itself is never reported', async (_what, show) => {
  const reported = await show();
  await typeAnew('40');
  await page.getByRole('button', { name: 'Increase value' }).click();
  // Enter finds nothing left to commit after the step, so 41 isn't reported twice.
  await userEvent.keyboard('{Enter}');
  expect(reported).toEqual([41]);
});

test('Undo is for the box while a number is being typed, and for the editor before and after', async () => {
  const keys: boolean[] = [];
  // Ignores case because Shift turns the key of a redo into "Z".
  const listen = (event: KeyboardEvent) => void (/z/i.test(event.key) && keys.push(isUndoForEditor(event)));
  addEventListener('keydown', listen);
  onTestFinished(() => removeEventListener('keydown', listen));
  const undo = () => userEvent.keyboard('{ControlOrMeta>}z{/ControlOrMeta}');

  const reported = await showSlider(50);
  await box.click();
  await undo();
  await typeAnew('40');
  await undo();
  await expect.element(box).toHaveValue('50');
  await userEvent.keyboard('{ControlOrMeta>}{Shift>}z{/Shift}{/ControlOrMeta}');
  await expect.element(box).toHaveValue('40');
  await undo();
  await expect.element(box).toHaveValue('50');
  // The typing has already been undone, so this press belongs to the editor again.
  await undo();
  await typeAnew('30{ArrowUp}');
  await undo();
  // Six presses of Z were recorded, the redo among them. Undoing inside the box reports nothing.
  // Only the arrow key does, with 30 + 1.
  expect([keys, reported]).toEqual([[true, false, false, false, true, true], [31]]);
});

test('the stepper ends at the bounds and keeps the fraction of a dimension', async () => {
  const reported = await showDimension(12.5, { max: 13 });
  // The stepper buttons are visible only while the pointer is over the field.
  await box.hover();
  const increase = page.getByRole('button', { name: 'Increase value' });
  await increase.click();
  expect(reported).toEqual([13]);
  await expect.element(increase).toBeDisabled();
});

test('a press on the end of the stepper leaves what is being typed alone', async () => {
  const reported = await showSlider(200);
  await typeAnew('3');
  // At 200 the button is disabled, and a normal click would wait for it to become enabled.
  await page.getByRole('button', { name: 'Increase value' }).click({ force: true });
  await expect.element(box).toHaveFocus();
  await expect.element(box).toHaveValue('3');
  expect(reported).toEqual([]);
});

test('the plus button steps from the value, whatever is typed, and repeats the highest', async () => {
  const reported = await showNumberInput(8, { max: 9 });
  await typeAnew('3');
  const plus = page.getByRole('button', { name: '+' });
  await plus.click();
  await plus.click();
  // The first press gives 8 + 1, not 3 + 1. The second gives 10, which is clamped to 9 and
  // reported again.
  expect(reported).toEqual([9, 9]);
  await userEvent.keyboard('{ArrowDown}');
  expect(reported).toEqual([9, 9, 8]);
});

test('dragging the track drops what was typed and follows the pointer beyond its ends until it is released', async () => {
  const reported = await showSlider(50, { step: 5 });
  await typeAnew('7');
  // The track has no role or name to find it by, so it is reached as the element after the number
  // box. A change of the slider's markup can break this.
  const track = box.element().parentElement!.nextElementSibling!;
  const { width } = track.getBoundingClientRect();

  // Starts within the 3 px inset of the track, which counts as its lowest value, and ends far to
  // the right of it, which counts as its highest.
  await userEvent.dragAndDrop(track, document.body, {
    sourcePosition: { x: 1, y: 10 },
    targetPosition: { x: document.body.clientWidth - 1, y: 300 },
  });
  expect([reported[0], reported.at(-1)]).toEqual([0, 200]);

  const count = reported.length;
  await userEvent.hover(track, { position: { x: width / 2, y: 10 } });
  expect(reported).toHaveLength(count);
  await userEvent.click(track, { position: { x: width / 2, y: 10 } });
  await userEvent.keyboard('{ArrowDown}');
  // The middle of a track from 0 to 200 is 100. The arrow key works without another click, because
  // pressing the track leaves the focus in the number field.
  expect(reported.slice(count)).toEqual([100, 95]);
});

test('a usual size is picked from the list', async () => {
  // 20 isn't among the options, so the list starts on its hidden extra one.
  const reported = await showDropdown(20, 12);
  await page.getByRole('combobox').selectOptions('24');
  expect(reported).toEqual([24]);
  await expect.element(box).toHaveValue('24');
});
