/*
 * Edits all parts of a recording preset in a tabbed dialog: background, mouse, layout, camera and
 * zoom. The draft is one Look object in state, and each tab gets a slice of it plus a handler that
 * merges patches back. Beside the draft, a set records which parts the user has touched; both are
 * handed to onSave together. Camera patches pass through an extra step that may adjust the
 * animation duration, and settings patches are split into video and background for the record.
 */
import { Video, ZoomIn } from 'lucide-react';
import { useState } from 'react';
import type { CameraSettings } from '#contracts/capture/camera-bubble';
import type { ProjectSettings } from '#contracts/project/project-settings';
import { normalizeCursorSettings } from '#render-model/cursor/cursor-settings';
import { resolveCameraAnimationDurationUpdate } from '#render-model/frame/camera-bubble-transitions';
import { BackgroundSettingsPanel } from '#shared/background/background-settings-panel.tsx';
import { LayoutSettings } from '#shared/frame/layout-settings.tsx';
import { PresetSettingsModal } from '#shared/presets/preset-settings-modal.tsx';
import { Switcher } from '#ui-kit/buttons/segmented-control.tsx';
import { ToggleRow } from '#ui-kit/buttons/toggle-row.tsx';
import { BackgroundIcon, LayoutIcon, MouseIcon } from '#ui-kit/icons/editor-icons.tsx';
import { PanelColumn } from '#ui-kit/layout/stacks.tsx';
import type { Look, LookPart } from '../../document/look-edits';
import type { RecordingPreset } from '../../document/project-defaults';
import { SoftDivider } from '../inspector-panel';
import {
  CameraAlignmentFields,
  type CameraFieldProps,
  CameraPositionFields,
  CameraSizeFields,
} from '../panels/camera-fields';
import { type ZoomFieldProps, ZoomModeField, ZoomMotionFields, ZoomScaleSlider } from '../zoom/zoom-fields';
import { CursorSettingsPanel } from './cursor-settings-panel';

const ORIENTATIONS = [
  { value: false, label: 'Regular' },
  { value: true, label: 'Mirrored' },
];

function PresetCameraSettingsTab(fields: CameraFieldProps) {
  const isMirrored = fields.settings.mirrored === true;
  // Local to the tab and initialized from the stored value. Toggling the row sends no patch; the
  // stored orientation changes only through the switcher inside it.
  const [showsMirror, setShowsMirror] = useState(isMirrored);
  return (
    <PanelColumn>
      <CameraSizeFields {...fields} scaleLabel="Camera Scale" />
      <CameraAlignmentFields {...fields} hasLabels />
      <SoftDivider />
      <CameraPositionFields {...fields} />
      <SoftDivider />
      <ToggleRow label="Mirror Camera" enabled={showsMirror} onToggle={() => setShowsMirror(!showsMirror)}>
        <Switcher options={ORIENTATIONS} value={isMirrored} onChange={(mirrored) => fields.onChange({ mirrored })} />
      </ToggleRow>
    </PanelColumn>
  );
}

const PresetZoomSettingsTab = (fields: ZoomFieldProps) => (
  <PanelColumn>
    <ZoomModeField {...fields} />
    <ZoomScaleSlider {...fields} />
    <ZoomMotionFields {...fields} />
  </PanelColumn>
);

interface RecordingPresetModalProps {
  preset: RecordingPreset;
  /** Called with the whole preset, and with the parts that the user has changed. */
  onSave: (edited: Look & { name: string }, touched: readonly LookPart[]) => void;
  onDelete: () => void;
  onClose: () => void;
}

/** Dialog that edits a copy of a preset. Nothing is stored until the user saves. */
export function RecordingPresetModal({ preset, onSave, ...modal }: RecordingPresetModalProps) {
  // Read from the preset on the first render only. A different preset passed to a mounted dialog
  // wouldn't replace the draft, so the dialog has to be mounted anew for each preset.
  const [look, setLook] = useState<Look>({
    settings: preset.settings,
    cursorSettings: normalizeCursorSettings(preset.cursorSettings),
    cameraSettings: preset.cameraSettings,
    zoomSettings: preset.zoomSettings,
  });
  // One set for the lifetime of the dialog, changed in place. That causes no render, and none is
  // needed, because the set is read only on saving. Parts are never taken out, so a value that is
  // changed and then changed back still counts as touched.
  const [touched] = useState(() => new Set<LookPart>());
  const { settings, cursorSettings, cameraSettings, zoomSettings } = look;
  // Merges into the latest draft and not the rendered one, so several patches in one event don't
  // undo each other. The merge is one level deep: a patch { video } replaces the whole video
  // object, so it has to be complete.
  const change = <Part extends keyof Look>(part: Part, patch: Partial<Look[Part]>) =>
    setLook((before) => ({ ...before, [part]: { ...before[part], ...patch } }));
  // Makes the change handler for one part, which marks the part as touched and then merges the
  // patch. The type excludes 'settings', because that key covers two separately tracked parts,
  // video and background.
  const changing =
    <Part extends Exclude<keyof Look, 'settings'>>(part: Part) =>
    (patch: Partial<Look[Part]>) => {
      touched.add(part);
      change(part, patch);
    };

  function changeCamera(updates: Partial<CameraSettings>): void {
    // Compares the update with the current camera settings, since a new position mode or style can
    // call for another duration. An undefined result is left out of the patch; spreading it in
    // would overwrite the stored duration with undefined.
    const animationDuration = resolveCameraAnimationDurationUpdate({ currentSettings: cameraSettings, updates });
    changing('cameraSettings')({ ...updates, ...(animationDuration !== undefined && { animationDuration }) });
  }

  // Merges settings without marking anything as touched. The background panel uses it for its
  // automatic changes, which therefore don't count as edits by the user.
  const completeFrame = (patch: Partial<ProjectSettings>) => change('settings', patch);
  const frame = {
    settings,
    // The background and layout tabs share this handler, so the patch and not the tab decides what
    // is marked: { video } marks 'video', and a patch with both keys marks both. Any other key is
    // merged but leaves no mark.
    onSettingsChange(patch: Partial<ProjectSettings>) {
      if (patch.video) touched.add('video');
      if (patch.background) touched.add('background');
      completeFrame(patch);
    },
  };
  // Saving combines the draft with the name from the modal and copies the set into an array, so
  // later edits can't alter what the receiver got. The zoom tab also takes the border radius from
  // the draft's video settings, so it follows unsaved changes made in other tabs.
  return (
    <PresetSettingsModal
      {...modal}
      isAtLeftEdge
      presetName={preset.name}
      description="A preset stores your background, camera, mouse, and layout defaults. Edit these values to control what gets applied automatically."
      onSave={(name) => onSave({ ...look, name }, [...touched])}
      tabs={[
        {
          label: 'Background',
          icon: BackgroundIcon,
          content: (
            <BackgroundSettingsPanel {...frame} onAutomaticChange={completeFrame} allowWallpaperToggle={false} />
          ),
        },
        {
          label: 'Mouse',
          icon: MouseIcon,
          content: (
            <CursorSettingsPanel cursorSettings={cursorSettings} onCursorSettingsChange={changing('cursorSettings')} />
          ),
        },
        { label: 'Layout', icon: LayoutIcon, content: <LayoutSettings {...frame} /> },
        {
          label: 'Camera',
          icon: Video,
          content: <PresetCameraSettingsTab settings={cameraSettings} onChange={changeCamera} />,
        },
        {
          label: 'Zoom',
          icon: ZoomIn,
          content: (
            <PresetZoomSettingsTab
              zoom={zoomSettings}
              borderRadius={settings.video.borderRadius}
              onChange={changing('zoomSettings')}
            />
          ),
        },
      ]}
    />
  );
}
