/*
 * Edits a preset in three tabs and hands the result back only when the user saves. The settings
 * and the global color live in local state, and the background and layout tabs share one settings
 * object, so each sees the other's changes. Beside the values, the dialog collects which parts the
 * user has touched, which lets the caller apply just those to the open screenshot.
 */
import { Palette } from 'lucide-react';
import { useState } from 'react';
import type { ProjectSettings } from '#contracts/project/project-settings';
import {
  BackgroundSettingsPanel,
  type BackgroundSettingsPanelProps,
} from '#shared/background/background-settings-panel.tsx';
import { LayoutSettings } from '#shared/frame/layout-settings.tsx';
import { PresetSettingsModal } from '#shared/presets/preset-settings-modal.tsx';
import { BackgroundIcon, LayoutIcon } from '#ui-kit/icons/editor-icons.tsx';
import type { CaptureEditorHandle } from '../controller/capture-editor-handle';
import { DEFAULT_CAPTURE_GLOBAL_COLOR, normalizeCaptureHexColor } from '../document/capture-defaults';
import { ColorPalette } from '../inspector/color-palette';
import type { CaptureLook, CaptureLookPart, CapturePreset } from './capture-presets';

export const FIT_SUBTITLE = 'Fit Screenshot';

interface CapturePresetSettingsModalProps {
  editor: CaptureEditorHandle;
  /**
   * Read only for the initial state. A preset that changes while the dialog is open doesn't reach
   * the fields.
   */
  preset: CapturePreset;
  /** Props of the background panel that depend on the open screenshot. */
  capture: Partial<BackgroundSettingsPanelProps>;
  /** Called with the complete preset and a list of the parts that the user has changed. */
  onSave: (edited: CaptureLook & { name: string }, touched: readonly CaptureLookPart[]) => void;
  onDelete: () => void;
  onClose: () => void;
}

/** Dialog that edits a copy of a preset. */
export function CapturePresetSettingsModal({
  editor,
  preset,
  capture,
  onSave,
  onDelete,
  onClose,
}: CapturePresetSettingsModalProps) {
  const [settings, setSettings] = useState(preset.settings);
  // A stored color is checked only for being a string when presets are read, so it is normalized
  // here, with the default color as the fallback.
  const [globalColor, setGlobalColor] = useState(
    normalizeCaptureHexColor(preset.globalColor, DEFAULT_CAPTURE_GLOBAL_COLOR),
  );
  // Changed in place and never rendered, so a touched part needs no state update. The initializer
  // function creates one set for the life of the dialog.
  const [touched] = useState(() => new Set<CaptureLookPart>());
  // Merges whole parts: a partial with `background` replaces the complete background and keeps
  // `video`.
  const mergeSettings = (partial: Partial<ProjectSettings>) => setSettings((before) => ({ ...before, ...partial }));
  const framing = {
    settings,
    // Handles the user's own changes. Automatic ones go straight to `mergeSettings`, so they are
    // saved with the preset but don't count as touched.
    onSettingsChange(partial: Partial<ProjectSettings>) {
      if (partial.video) touched.add('video');
      if (partial.background) touched.add('background');
      mergeSettings(partial);
    },
  };
  function changeGlobalColor(color: string): void {
    touched.add('globalColor');
    setGlobalColor(color);
  }
  return (
    <PresetSettingsModal
      presetName={preset.name}
      description="A capture preset stores background, frame, layout, and global color defaults."
      tabs={[
        {
          label: 'Background',
          icon: BackgroundIcon,
          content: <BackgroundSettingsPanel {...capture} {...framing} onAutomaticChange={mergeSettings} />,
        },
        { label: 'Layout', icon: LayoutIcon, content: <LayoutSettings {...framing} fitSubtitle={FIT_SUBTITLE} /> },
        {
          label: 'Global Color',
          icon: Palette,
          content: <ColorPalette editor={editor} color={globalColor} onColorChange={changeGlobalColor} />,
        },
      ]}
      onSave={(name) => onSave({ name, settings, globalColor }, [...touched])}
      onDelete={onDelete}
      onClose={onClose}
    />
  );
}
