/*
 * Describes pictures of the shared panels for a gallery, keyed by name. An entry gives a size, a
 * function that renders the scene and, where needed, things to press or hover and a time to wait.
 * Two helpers build the entries: one for background settings, which keep state so that controls
 * work, and one for inspector panels, whose callbacks do nothing.
 */
import { type ReactNode, useState } from 'react';
import type { VideoTime } from '#contracts/base/time-axes';
import type { ProjectSettings } from '#contracts/project/project-settings';
import { CUSTOM_WALLPAPERS, MAC_WALLPAPERS } from '#render-model/wallpaper/wallpapers';
import type { Picture, Pictures } from '#ui-kit/gallery/picture.ts';
import { BackgroundSettingsPanel } from './background/background-settings-panel';
import { ExportSuccessDialog } from './export/export-success-dialog';
import { TextAnimationRow } from './overlays/animation-rows';
import { BlurOverlayPanel } from './overlays/blur-overlay-panel';
import { ImageOverlayPanel } from './overlays/image-overlay-panel';
import { sampleSettings } from './testing/sample-settings';

const nothing = () => {};
/**
 * The wallpaper list must have at least 13 entries, as the assertion hides a missing one from the
 * type checker. The pictures use its id, full image and thumbnail.
 */
const photo = MAC_WALLPAPERS[12]!;
/**
 * Shared by the image and blur layers, with only the fields common to both. The blur panel
 * therefore shows its defaults: pixel size 14, radius 0 and fade.
 */
const overlay = {
  id: 'layer',
  x: 0,
  y: 0,
  width: 0.5,
  height: 0.4,
  startTime: 0 as VideoTime,
  endTime: 5 as VideoTime,
};
/**
 * Matches the beginning of the label, so text after it may vary.
 */
const OPEN_PICKER = '[aria-label^="Custom background"]';

/**
 * Pins a panel to one edge of the picture at full height. The side is used as the name of the CSS
 * property, so "right" yields right: 0.
 */
function Sidebar({ side = 'left', children }: { side?: 'left' | 'right'; children: ReactNode }) {
  const style = {
    position: 'fixed',
    [side]: 0,
    width: 300,
    height: '100vh',
    padding: 20,
    background: 'var(--surface-sidebar)',
  } as const;
  return <div style={style}>{children}</div>;
}

function Background({ initial }: { initial: ProjectSettings }) {
  // The initial settings count only on mounting; later changes are merged into the state. The
  // merge is shallow, so a nested object in a change replaces the previous one whole.
  const [settings, setSettings] = useState(initial);
  return (
    <Sidebar>
      <BackgroundSettingsPanel
        settings={settings}
        onSettingsChange={(partial) => setSettings((before) => ({ ...before, ...partial }))}
        showCaptureFrameControls
        enableEyedropper
      />
    </Sidebar>
  );
}

/**
 * The given actions are spread last and can override the defaults: the balance picture waits 900
 * ms instead of 500.
 */
const background = (initial: ProjectSettings, actions: Partial<Picture>): Picture => ({
  width: 920,
  height: 900,
  show: () => <Background initial={initial} />,
  waitMs: 500,
  ...actions,
});

/**
 * Sets no waiting time of its own, unlike the background helper.
 */
const inspector = (panel: ReactNode, actions: Partial<Picture> = {}): Picture => ({
  width: 920,
  height: 900,
  show: () => <Sidebar side="right">{panel}</Sidebar>,
  ...actions,
});

const gradientStops = [
  { color: '#0090FF', position: 0 },
  { color: '#8E4EC6', position: 55 },
  { color: '#FFC53D', position: 100 },
];

/**
 * Checking with satisfies keeps the exact keys in the exported type while still testing each entry
 * against the gallery's format.
 */
export default {
  wallpapers: background(
    sampleSettings(
      { wallpaperId: photo.id, effects: { blur: { enabled: true, amount: 40 }, ascii: { enabled: true, amount: 25 } } },
      { stroke: { enabled: true, width: 2, color: '#FFFFFF' }, shadow: { enabled: true } },
    ),
    { press: 'text=Added Effect' },
  ),
  color: background(sampleSettings({ color: '#3E63DD' }), { press: OPEN_PICKER }),
  gradient: background(sampleSettings({ type: 'gradient', gradientStops }), {
    press: [OPEN_PICKER, '[aria-label="Pick color of step 2"]'],
  }),
  'no-image': background(sampleSettings({ color: '#3E63DD' }), { press: [OPEN_PICKER, 'text="Image"'] }),
  image: background(sampleSettings({ wallpaperUploadUrl: photo.full, wallpaperUploadSource: 'custom' }), {
    press: OPEN_PICKER,
    hover: '[aria-label="Reposition image"]',
  }),
  balance: background(
    sampleSettings({ wallpaperId: CUSTOM_WALLPAPERS[1]!.id }, { inset: { enabled: true, color: '#F5F5F7' } }),
    {
      hover: '[aria-label="More information"]',
      waitMs: 900,
    },
  ),
  'image-layer': inspector(
    <ImageOverlayPanel
      selectedImageOverlay={{ ...overlay, src: photo.thumb, animation: 'blur' }}
      onAlign={nothing}
      onDeleteSelectedImageOverlay={nothing}
    />,
    { press: '[aria-label="Open animation settings"]' },
  ),
  'blur-layer': inspector(
    <BlurOverlayPanel selectedBlurOverlay={overlay} selectionCount={2} onDeleteSelectedBlurOverlay={nothing} />,
  ),
  'text-animation': inspector(<TextAnimationRow layer={{ animation: 'stagger' }} onChange={nothing} />, {
    press: '[aria-label="Open animation settings"]',
  }),
  exported: inspector(
    <ExportSuccessDialog
      filePath="/Users/ada/shot.png"
      metaParts={['2x', 'PNG']}
      onSaveProject={async () => null}
      onClose={nothing}
    />,
  ),
} satisfies Pictures;
