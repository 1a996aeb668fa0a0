/*
 * Defines sample scenes of menus, tooltips and an editable title for the gallery. Each entry of
 * the default export pairs a `show` function, which renders the scene, with its size and, where
 * needed, the interaction that brings it into the wanted state. The menu scenes share their render
 * functions and differ only in what is pressed or hovered. All handlers are stubs, so the scenes
 * depend on no app state.
 */
import { EditableTitle } from '#ui-kit/fields/editable-title.tsx';
import styles from '#ui-kit/gallery/gallery.module.css';
import type { Pictures } from '#ui-kit/gallery/picture.ts';
import { AppMenuDropdown } from '#ui-kit/menus/app-menu-dropdown.tsx';
import { groupMenuItems, LibraryActionMenu } from '#ui-kit/menus/library-action-menu.tsx';
import { DockTooltip, DockTooltipSimple } from './dock-tooltip/dock-tooltip';

const nothing = () => {};
/**
 * The label also serves as key and id, so labels must differ within one menu.
 */
const item = (label: string) => ({ key: label, id: label, label, onSelect: nothing });

/**
 * Mixes a disabled item, a checked and an unchecked one, and the settings alert, so that one menu
 * shows all these states.
 */
const appMenu = () => (
  <div className={styles.sidebar} style={{ width: 300 }}>
    <AppMenuDropdown
      subApp="shot"
      fileGroups={[[item('New capture'), item('Open project…')], [item('Save'), item('Save as…')], [item('Export…')]]}
      editGroups={[
        [{ ...item('Undo'), disabled: true }, item('Redo')],
        [item('Cut'), item('Copy'), item('Paste')],
      ]}
      preferencesGroups={[
        [
          { ...item('Keep drawing tool active'), checked: true },
          { ...item('Snap to guides'), checked: false },
        ],
      ]}
      onOpenSettings={nothing}
      onOpenLibrary={nothing}
      showSettingsAlert
    />
  </div>
);

/**
 * The last group holds a single destructive item, which shows that style next to the ordinary
 * ones.
 */
const libraryMenu = () => (
  <div className={styles.sidebar} style={{ alignItems: 'flex-end' }}>
    <LibraryActionMenu
      items={groupMenuItems([
        [item('Open in editor'), item('Show in Finder')],
        [item('Copy link'), item('Rename')],
        [{ ...item('Delete'), destructive: true }],
      ])}
    />
  </div>
);

/**
 * The quoted texts in `hover` and `doublePress` refer to visible labels. Renaming "Copy link" or
 * "Quarterly review" in a scene therefore needs the same change in its entry.
 */
export default {
  'app-menu': { width: 640, height: 460, show: appMenu, press: 'button' },
  'app-menu-edit': { width: 640, height: 460, show: appMenu, press: 'button', hover: 'text="Edit"' },
  'app-menu-preferences': { width: 640, height: 460, show: appMenu, press: 'button', hover: 'text="Preferences"' },
  'library-menu': { width: 300, height: 280, show: libraryMenu, press: 'button', hover: 'text="Copy link"' },
  tooltips: {
    width: 640,
    height: 160,
    show: () => (
      <div className={styles.sidebar}>
        <div style={{ position: 'relative', height: 44, marginTop: 60 }}>
          <DockTooltip label="Display" shortcut="D" left="10%" />
          <DockTooltip label="Draw on screen" shortcut="⌥D" shortcutWidth={34} left="40%" />
          <DockTooltipSimple label="Restart recording" left="75%" />
        </div>
        <EditableTitle value="Quarterly review" onSave={async () => ({ ok: true })} />
      </div>
    ),
  },
  'title-tooltip': {
    width: 300,
    height: 90,
    // The same title as in the tooltips scene, but hovered and given 900 ms.
    show: () => (
      <div className={styles.sidebar}>
        <EditableTitle value="Quarterly review" onSave={async () => ({ ok: true })} />
      </div>
    ),
    hover: 'text="Quarterly review"',
    waitMs: 900,
  },
  'title-editing': {
    width: 300,
    height: 60,
    // Here the title is pressed twice instead of hovered, to show it while it is being edited.
    show: () => (
      <div className={styles.sidebar}>
        <EditableTitle value="Quarterly review" onSave={async () => ({ ok: true })} />
      </div>
    ),
    doublePress: 'text="Quarterly review"',
  },
} satisfies Pictures;
