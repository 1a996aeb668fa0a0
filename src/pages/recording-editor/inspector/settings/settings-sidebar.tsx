/*
 * Renders the settings sidebar of the recording editor: the category list and, in a scroller
 * beside it in the tree, the panel of the chosen category. The panels read from the editor's
 * document and view or from `presets`, and send changes out through the editor's `look` actions or
 * the methods of `presets`. They keep no copy of the settings, so a change shows up once the
 * document they subscribe to has changed. Local state holds just the chosen category and the
 * preset open in the modal.
 */
import { memo, useState } from 'react';
import { BackgroundSettingsPanel } from '#shared/background/background-settings-panel.tsx';
import type { PictureHolder } from '#shared/background/picture-holder.ts';
import { LayoutSettings } from '#shared/frame/layout-settings.tsx';
import { PresetsSettings } from '#shared/presets/presets-settings.tsx';
import { type CategoryId, CategorySidebar } from '#ui-kit/layout/category-sidebar.tsx';
import { getActions } from '../../actions/editor-actions';
import { getPaddingLimit } from '../../document/derived';
import type { RecordingPreset } from '../../document/project-defaults';
import type { Editor } from '../../editor/editor';
import { useDocument, useView } from '../../editor/use-editor-state';
import type { RecordingPresets } from '../../presets/use-recording-presets';
import { SidebarScroller } from '../../shell/sidebar-scroller';
import { Hint } from '../inspector-panel';
import styles from '../sidebars.module.css';
import { CursorSettingsPanel } from './cursor-settings-panel';
import { RecordingPresetModal } from './recording-preset-modal';

/**
 * Declared outside the component, so that each render passes on the same array. `SettingsSidebar`
 * has no branch for "crop", so choosing it would leave the section empty.
 */
const EXCLUDED_CATEGORIES = ['crop'] as const;

interface SettingsSidebarProps {
  editor: Editor;
  presets: RecordingPresets;
  pictureHolders: Set<PictureHolder>;
}

interface FrameCategoryProps extends Pick<SettingsSidebarProps, 'editor' | 'pictureHolders'> {
  category: 'background' | 'layout';
}

function FrameCategory({ editor, category, pictureHolders }: FrameCategoryProps) {
  const { updateSettings, replaceUnchosenSettings } = getActions(editor).look;
  // Spread into whichever of the two panels is shown, so both read the same settings and write
  // through the same action.
  const frame = { settings: useDocument(editor, ({ settings }) => settings), onSettingsChange: updateSettings };
  // Used as the key of the background panel: a new revision mounts that panel afresh and drops the
  // local state it held.
  const revision = useView(editor, (view) => view.backgroundStateRevision);
  // Read even for "layout", which doesn't use it: React needs the same hooks on each render, so
  // they all come before the early return.
  const largestPadding = useDocument(editor, getPaddingLimit);
  if (category === 'layout') return <LayoutSettings {...frame} />;
  return (
    <BackgroundSettingsPanel
      key={revision}
      {...frame}
      onAutomaticChange={replaceUnchosenSettings}
      pictureHolders={pictureHolders}
      largestPadding={largestPadding}
      allowWallpaperToggle={false}
    />
  );
}

function MouseCategory({ editor }: { editor: Editor }) {
  // Tests for null alone, so cursor data that is present but empty still opens the panel.
  const hasCursor = useDocument(editor, ({ cursorData }) => cursorData !== null);
  const cursorSettings = useDocument(editor, (document) => document.cursorSettings);
  if (!hasCursor) return <Hint>Record screen to capture cursor</Hint>;
  return (
    <CursorSettingsPanel
      cursorSettings={cursorSettings}
      onCursorSettingsChange={getActions(editor).look.updateCursorSettings}
    />
  );
}

function PresetsCategory({ editor, presets }: Pick<SettingsSidebarProps, 'editor' | 'presets'>) {
  const activePresetId = useDocument(editor, (document) => document.activePresetId);
  // Holds the preset as it was when its settings were opened, not its id, so the modal isn't
  // handed a newer object if the list changes meanwhile. Null means that the modal is closed.
  const [edited, setEdited] = useState<RecordingPreset | null>(null);
  const close = () => setEdited(null);
  return (
    <>
      <PresetsSettings
        presets={presets.presets}
        activePresetId={activePresetId}
        startupDefaultPresetId={presets.startupPresetId}
        onSelectPreset={presets.apply}
        onSetStartupDefaultPreset={presets.setStartup}
        onRegisterPreset={presets.saveCurrent}
        onRenamePreset={presets.rename}
        onOpenPresetSettings={setEdited}
      />
      {edited && (
        <RecordingPresetModal
          preset={edited}
          onClose={close}
          onSave={(changes, touched) => {
            // The id comes from the preset that was opened, and the modal closes without waiting
            // for a result.
            presets.update(edited.id, changes, touched);
            close();
          }}
          onDelete={() => {
            presets.remove(edited.id);
            close();
          }}
        />
      )}
    </>
  );
}

/** The left sidebar: the look of the whole recording. */
export const SettingsSidebar = memo(function SettingsSidebar({
  editor,
  presets,
  pictureHolders,
}: SettingsSidebarProps) {
  // Kept above the scroller, whose key is the category. A switch therefore mounts the scroller and
  // its panel afresh, which also closes an open preset modal, while the choice itself survives.
  const [category, setCategory] = useState<CategoryId>('background');
  return (
    <>
      <div className={styles.categories}>
        <CategorySidebar
          activeCategory={category}
          excludedCategories={EXCLUDED_CATEGORIES}
          onCategoryChange={setCategory}
        />
      </div>
      <SidebarScroller key={category}>
        <section className={styles.content} aria-label="Settings">
          {(category === 'background' || category === 'layout') && (
            <FrameCategory editor={editor} category={category} pictureHolders={pictureHolders} />
          )}
          {category === 'mouse' && <MouseCategory editor={editor} />}
          {category === 'presets' && <PresetsCategory editor={editor} presets={presets} />}
        </section>
      </SidebarScroller>
    </>
  );
});
