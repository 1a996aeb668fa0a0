/*
 * Assembles one picture of a whole editor from the separate controls. `EditorShell` receives a top
 * bar, two sidebars, a canvas and a bottom bar, and each is filled with sample content. The values
 * are constants and the handlers leave them as they are, so the page looks the same each time it
 * is opened.
 */
import { Button } from '../buttons/button';
import { CaptureAlignButtons } from '../buttons/capture-align-buttons';
import { SegmentedControl } from '../buttons/segmented-control';
import { ToggleRow } from '../buttons/toggle-row';
import { EditableTitle } from '../fields/editable-title';
import { FieldGroup } from '../fields/field-group';
import { SelectFieldWithAction } from '../fields/select-field';
import { BoundingBoxChrome } from '../layout/bounding-box-chrome';
import { CategorySidebar } from '../layout/category-sidebar';
import { Divider } from '../layout/divider';
import { EditorShell } from '../layout/editor-shell';
import { PanelHeader } from '../layout/panel-header';
import { AppMenuDropdown } from '../menus/app-menu-dropdown';
import { InputSlider } from '../number-fields/input-slider';
import styles from './gallery.module.css';
import type { Pictures } from './picture';

/**
 * Fits the different handler types below, since TypeScript accepts a function that takes fewer
 * parameters than its type allows.
 */
const nothing = () => {};

/** Shows the controls in an editor, to judge them together. */
function Editor() {
  // `onSave` is the one handler that can't be `nothing`, as it has to return a promise with a
  // result; it reports success for whatever title is entered. The app menu gets empty groups
  // because its list stays closed in the picture. The layer on the canvas is selected and shows
  // its handles, to match the Text panel at the right. `Weight` compares numbers, so 600 has to be
  // given as a number to pick Semibold. The animation field needs both `showAction` and a handler
  // for its button to appear.
  return (
    <EditorShell
      topBar={
        <div className={styles.topBar}>
          <EditableTitle value="Quarterly review" onSave={async () => ({ ok: true })} />
          <Button>Export</Button>
        </div>
      }
      leftSidebar={
        <div className={styles.panel}>
          <AppMenuDropdown subApp="clip" fileGroups={[]} editGroups={[]} />
          <div>
            <CategorySidebar activeCategory="background" onCategoryChange={nothing} excludedCategories={['crop']} />
          </div>
          <InputSlider label="Padding" value={64} onChange={nothing} />
          <InputSlider label="Rounded corners" value={24} max={100} onChange={nothing} />
          <Divider tone="soft" />
          <ToggleRow label="Shadow" enabled onToggle={nothing}>
            <InputSlider value={35} max={100} unit="%" onChange={nothing} />
          </ToggleRow>
          <Divider tone="soft" />
          <ToggleRow label="Stroke" enabled={false} onToggle={nothing} />
          <Divider tone="soft" />
          <ToggleRow label="Inset" enabled={false} onToggle={nothing} />
        </div>
      }
      canvas={
        <div className={styles.picture}>
          <div className={styles.layer}>
            <BoundingBoxChrome isSelected showHandles />
          </div>
        </div>
      }
      rightSidebar={
        <div className={styles.panel}>
          <PanelHeader title="Text" onClose={nothing} onDelete={nothing} />
          <Divider tone="soft" />
          <FieldGroup label="Align">
            <CaptureAlignButtons onAlign={nothing} />
          </FieldGroup>
          <FieldGroup label="Weight">
            <SegmentedControl
              options={[
                { value: 400, label: 'Regular' },
                { value: 600, label: 'Semibold' },
              ]}
              value={600}
              onChange={nothing}
            />
          </FieldGroup>
          <InputSlider label="Opacity" value={80} max={100} unit="%" onChange={nothing} />
          <FieldGroup label="Animation">
            <SelectFieldWithAction
              value="fade"
              options={[{ value: 'fade', label: 'Fade' }]}
              onChange={nothing}
              showAction
              onActionClick={nothing}
            />
          </FieldGroup>
        </div>
      }
      bottomBar={<div className={styles.bottomBar} />}
    />
  );
}

/**
 * The page is much wider than those of the single controls, so that both sidebars and the canvas
 * fit side by side.
 */
export default {
  editor: { width: 1440, height: 820, show: () => <Editor /> },
} satisfies Pictures;
