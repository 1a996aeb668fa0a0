/*
 * Fills two sample pages with the controls, for pictures of them. `Inspector` keeps most of its
 * values in state, so its controls answer to input, and it serves several pictures that differ
 * only in what the pointer or the focus does. `States` passes fixed values and empty handlers, to
 * hold controls in conditions such as disabled, at a limit or without a selection. The default
 * export gives each picture its name, its page size and its interaction.
 */
import { useState } from 'react';
import { Button } from '../buttons/button';
import { CaptureAlignButtons } from '../buttons/capture-align-buttons';
import { SecondaryButton } from '../buttons/secondary-button';
import { SegmentedControl } from '../buttons/segmented-control';
import { ToggleRow } from '../buttons/toggle-row';
import { YesNoToggle } from '../buttons/yes-no-toggle';
import { FieldGroup } from '../fields/field-group';
import { Label } from '../fields/label';
import { SelectField, SelectFieldWithAction } from '../fields/select-field';
import { TextField } from '../fields/text-field';
import { CategorySidebar } from '../layout/category-sidebar';
import { Divider } from '../layout/divider';
import { PanelHeader } from '../layout/panel-header';
import { DimensionInput } from '../number-fields/dimension-input';
import { EditableNumberDropdownField } from '../number-fields/editable-number-dropdown-field';
import { InputSlider } from '../number-fields/input-slider';
import { NumberInput } from '../number-fields/number-input';
import styles from './gallery.module.css';
import type { Pictures } from './picture';

/**
 * The controls that matter less here have constants and empty handlers: the slider under Shadow
 * stays at 35, Stroke stays off and the canvas height stays at 1080. The rest write to the state
 * below.
 */
function Inspector() {
  const [category, setCategory] = useState('background');
  // Has to equal the `value` of one of the segments below, not its label, for that segment to be
  // the chosen one.
  const [alignment, setAlignment] = useState('center');
  const [radius, setRadius] = useState(24);
  const [padding, setPadding] = useState(64);
  // Only the width is in state. Its neighbour H gets the constant 1080, so the pair starts as 1920
  // × 1080 and just the first number can change.
  const [width, setWidth] = useState(1920);
  // One of the sizes in the options of the field, which run from 16 to 64.
  const [size, setSize] = useState(48);
  // The picture `inspector-select` depends on this start value. `SelectField` finds the option
  // whose value is `fade`, takes its label `Fade` and, as no `name` is given, uses that as the
  // accessible name. With `none` the name would be `None`, and the selector of that picture would
  // match nothing.
  const [style, setStyle] = useState('fade');
  // Lies on the grid of the field, five steps of 0.05, and below its maximum of 5.
  const [delay, setDelay] = useState(0.25);
  // The toggle's handler gets no new value to store from here; it negates the value of the current
  // render.
  const [hasShadow, setHasShadow] = useState(true);
  // `SelectFieldWithAction` renders its button only if `showAction` is set and a handler is given,
  // so the empty `onActionClick` below is needed for the button to appear in the picture.
  return (
    <aside className={styles.sidebar}>
      <div>
        <CategorySidebar activeCategory={category} onCategoryChange={setCategory} excludedCategories={['crop']} />
      </div>
      <InputSlider label="Padding" value={padding} onChange={setPadding} />
      <InputSlider label="Rounded corners" value={radius} onChange={setRadius} max={100} />
      <FieldGroup label="Alignment">
        <SegmentedControl
          options={[
            { value: 'left', label: 'Left' },
            { value: 'center', label: 'Center' },
            { value: 'right', label: 'Right' },
          ]}
          value={alignment}
          onChange={setAlignment}
        />
      </FieldGroup>
      <Divider tone="soft" />
      <ToggleRow label="Shadow" enabled={hasShadow} onToggle={() => setHasShadow(!hasShadow)}>
        <InputSlider value={35} onChange={() => {}} max={100} unit="%" />
      </ToggleRow>
      <Divider tone="soft" />
      <ToggleRow label="Stroke" enabled={false} onToggle={() => {}} />
      <Divider tone="soft" />
      <FieldGroup label="Canvas size">
        <div className={styles.pair}>
          <DimensionInput prefix="W" value={width} onChange={setWidth} />
          <DimensionInput prefix="H" value={1080} onChange={() => {}} />
        </div>
      </FieldGroup>
      <FieldGroup label="Animation">
        <SelectFieldWithAction
          value={style}
          options={[
            { value: 'none', label: 'None' },
            { value: 'fade', label: 'Fade' },
          ]}
          onChange={setStyle}
          showAction
          onActionClick={() => {}}
        />
      </FieldGroup>
      <NumberInput label="Delay" value={delay} onChange={setDelay} unit="s" step={0.05} max={5} />
      <FieldGroup label="Font size">
        <EditableNumberDropdownField value={size} options={[16, 20, 24, 32, 48, 64]} onChange={setSize} />
      </FieldGroup>
      <SecondaryButton>Reset</SecondaryButton>
    </aside>
  );
}

/**
 * Nothing here has state, so a control that takes its value from its props keeps the condition it
 * is meant to show. A new condition needs only another element in one of the three columns, as
 * long as it fits the page size given for `states`.
 */
function States() {
  // The select field with the value `missing` covers a value without an option: the lookup finds
  // nothing, the label falls back to an empty string and the field shows no text. In the same way,
  // the last segmented control gets `undefined`, which equals none of its values 1 to 3.
  return (
    <div className={styles.board}>
      <section className={styles.column}>
        <Label>Panel heads</Label>
        <PanelHeader title="Image" onClose={() => {}} />
        <PanelHeader title="Text layers" count={3} leading="back" onClose={() => {}} onDelete={() => {}} />
        <PanelHeader title="Blur" onClose={() => {}} onDelete={() => {}} deleteDisabled />
        <Label>Alignment</Label>
        <CaptureAlignButtons onAlign={() => {}} />
        <Label>Buttons</Label>
        <div className={styles.line}>
          <Button>Export</Button>
          <Button tone="secondary">Cancel</Button>
          <Button tone="destructive">Delete</Button>
        </div>
        <div className={styles.line}>
          <Button disabled>Export</Button>
          <Button tone="secondary" disabled>
            Cancel
          </Button>
          <Button tone="destructive" disabled>
            Delete
          </Button>
        </div>
        <SecondaryButton disabled>Replace original</SecondaryButton>
        <div className={styles.line}>
          <YesNoToggle value onChange={() => {}} ariaLabel="On" />
          <YesNoToggle value={false} onChange={() => {}} ariaLabel="Off" />
          <YesNoToggle value size="sm" onChange={() => {}} ariaLabel="On" />
          <YesNoToggle value={false} size="sm" onChange={() => {}} ariaLabel="Off" />
        </div>
      </section>
      <section className={styles.column}>
        <Label>Numbers at their ends</Label>
        <InputSlider label="Lowest" value={0} onChange={() => {}} />
        <InputSlider label="Highest" value={200} onChange={() => {}} />
        <InputSlider label="Speed" value={1.25} min={0.25} max={4} step={0.05} unit="x" onChange={() => {}} />
        <NumberInput label="Fade" value={0.5} step={0.1} unit="Fade Time" inlineLabel="s." onChange={() => {}} />
        <NumberInput label="Offset" value={-200} min={-200} max={200} unit="px" onChange={() => {}} />
        <DimensionInput value={100} unit="%" max={100} onChange={() => {}} />
      </section>
      <section className={styles.column}>
        <Label>Text</Label>
        <TextField defaultValue="ann@example.com" />
        <TextField placeholder="Search" />
        <TextField defaultValue="Read only" disabled />
        <Label>Choices</Label>
        <SelectField
          value="long"
          options={[{ value: 'long', label: 'A microphone with a name that is longer than its field' }]}
          onChange={() => {}}
        />
        <SelectField value="missing" options={[{ value: 'one', label: 'One' }]} onChange={() => {}} />
        <SelectField value="one" options={[{ value: 'one', label: 'Disabled' }]} disabled onChange={() => {}} />
        <SegmentedControl
          options={[
            { value: 1, label: 'PNG' },
            { value: 2, label: 'JPEG' },
            { value: 3, label: 'WebP', disabled: true },
            { value: 4, label: 'AVIF' },
          ]}
          value={1}
          onChange={() => {}}
        />
        <SegmentedControl
          options={[
            { value: 1, label: 'Color' },
            { value: 2, label: 'Gradient' },
            { value: 3, label: 'Image' },
          ]}
          value={undefined}
          onChange={() => {}}
        />
      </section>
    </div>
  );
}

/**
 * The keys are the names by which a picture is requested, so renaming one changes its address. The
 * selectors find elements by accessible name, and those names repeat texts from `Inspector`:
 * `Padding` is a slider's label and `W` is the prefix of the width. Change both places together.
 */
export default {
  inspector: { width: 300, height: 960, show: () => <Inspector /> },
  'inspector-hover': { width: 300, height: 960, show: () => <Inspector />, hover: 'input[aria-label="Padding"]' },
  'inspector-focus': { width: 300, height: 960, show: () => <Inspector />, focus: 'input[aria-label="W"]' },
  'inspector-select': {
    width: 300,
    height: 960,
    // A fresh `Inspector` starts with `fade`, which gives the select element the name that `press`
    // looks for.
    show: () => <Inspector />,
    press: 'select[aria-label="Fade"]',
  },
  states: { width: 1000, height: 620, show: () => <States /> },
} satisfies Pictures;
