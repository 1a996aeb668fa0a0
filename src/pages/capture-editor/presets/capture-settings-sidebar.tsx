/*
 * Shows the panel of the chosen category and connects it to the editor and the presets. Values
 * come from the editor's stores, and changes go back through the editor's methods, split into
 * those made by hand and automatic ones. This split decides whether a start-up preset may still
 * replace the look. The preset dialog is drawn beside the panels and reuses the background panel's
 * screenshot-related props.
 */
import { useState } from 'react';
import type { ProjectSettings } from '#contracts/project/project-settings';
import { useStore } from '#page-services/store';
import { layoutCaptureFrame } from '#render-model/screenshot/capture-frame-layout';
import { BackgroundSettingsPanel } from '#shared/background/background-settings-panel.tsx';
import { LayoutSettings } from '#shared/frame/layout-settings.tsx';
import { PresetsSettings } from '#shared/presets/presets-settings.tsx';
import { CategorySidebar } from '#ui-kit/layout/category-sidebar.tsx';
import type { CaptureEditorHandle } from '../controller/capture-editor-handle';
import type { CaptureCategory } from '../document/capture-store';
import { captureUrlOf } from '../source/capture-bitmap';
import { CapturePresetSettingsModal, FIT_SUBTITLE } from './capture-preset-settings-modal';
import styles from './capture-settings-sidebar.module.css';
import { useCapturePresets } from './use-capture-presets';

const CAPTURE_EXCLUDED_CATEGORIES = ['crop', 'mouse'] as const;

/** Left sidebar: the frame of the screenshot, the shape of its canvas, and presets for both. */
export function CaptureSettingsSidebar({ editor }: { editor: CaptureEditorHandle }) {
  const { store, view } = editor;
  // Also the key of the panel below, so a switch of category mounts a new panel and drops the old
  // one's local state.
  const category = useStore(store, (state) => state.activeCategory);
  const settings = useStore(store, ({ data }) => data.settings);
  // Reads only this part of the metrics. The rest changes a moment after each edit and would render the panel again.
  const sourceCrop = useStore(view, ({ metrics }) => metrics?.sourceCrop);
  // Undefined until the metrics exist, and the wallpaper previews then get no aspect ratio. A
  // canvas of 1600 by 900 gives them about 1.78.
  const canvas = sourceCrop && layoutCaptureFrame(settings, sourceCrop);
  // Shared by the background panel and the preset dialog, so that both offer the same controls.
  const capture = {
    captureSourcePath: useStore(store, ({ data }) => captureUrlOf(data)),
    showBalanceControl: useStore(store, ({ data }) => editor.canBalance(data)),
    showCaptureFrameControls: true,
    enableEyedropper: true,
  };
  const presets = useCapturePresets(editor);
  // Keeps the id and not the preset, so that the dialog depends on the present list. Once a preset
  // is deleted, the lookup below finds nothing and the dialog disappears, which is why `onDelete`
  // needn't reset the id.
  const [openPresetId, setOpenPresetId] = useState<string | null>(null);
  const openPreset = presets.presets.find(({ id }) => id === openPresetId);

  const changeByHand = (partial: Partial<ProjectSettings>) => {
    // Set before the change itself. From then on a start-up preset that arrives late is no longer
    // applied, and a look that was still waiting for its wallpaper when the flag changed is
    // dropped.
    editor.hasUserEditedSettingsRef.current = true;
    editor.changeSettings(partial);
  };

  return (
    <div className={styles.sidebar}>
      <div className={styles.categories}>
        <CategorySidebar
          activeCategory={category}
          excludedCategories={CAPTURE_EXCLUDED_CATEGORIES}
          onCategoryChange={(id) => store.setActiveCategory(id as CaptureCategory)}
        />
      </div>
      <div key={category} className={styles.panel}>
        {category === 'background' && (
          <BackgroundSettingsPanel
            {...capture}
            settings={settings}
            wallpaperPreviewAspectRatio={canvas && canvas.width / canvas.height}
            onSettingsChange={changeByHand}
            onAutomaticChange={(partial) => {
              // The built-in preset gets the wallpaper too, so that selecting it later brings back
              // the complete initial look. The edit flag isn't set here, because the user hasn't
              // chosen anything.
              presets.addWallpaperToBuiltIn(partial);
              editor.applyAutomaticSettings(partial);
            }}
            onBalanceChange={editor.setBalance}
          />
        )}
        {category === 'layout' && (
          <LayoutSettings settings={settings} fitSubtitle={FIT_SUBTITLE} onSettingsChange={changeByHand} />
        )}
        {category === 'presets' && (
          <PresetsSettings
            presets={presets.presets}
            activePresetId={presets.activePresetId}
            startupDefaultPresetId={presets.startupPresetId}
            onSelectPreset={presets.selectPreset}
            onSetStartupDefaultPreset={presets.setStartupPreset}
            onRegisterPreset={presets.registerCurrentPreset}
            onRenamePreset={presets.renamePreset}
            onOpenPresetSettings={({ id }) => setOpenPresetId(id)}
          />
        )}
      </div>
      {openPreset && (
        <CapturePresetSettingsModal
          editor={editor}
          preset={openPreset}
          capture={capture}
          onSave={(edited, touched) => {
            // Passes the touched parts along, because an active preset is also applied to the
            // screenshot, but only in these parts.
            presets.updatePreset(openPreset.id, edited, touched);
            setOpenPresetId(null);
          }}
          onDelete={() => presets.deletePreset(openPreset.id)}
          onClose={() => setOpenPresetId(null)}
        />
      )}
    </div>
  );
}
