/*
 * Builds the gallery pictures of the export controls and dialogs, each in one fixed state. Small
 * helpers wrap a component in a backdrop and give the picture its size, and the default export
 * names the results. All data is made up here and the callbacks have no effect, so a picture keeps
 * the state that its props describe.
 */
import type { ReactNode } from 'react';
import { EXPORT_RESOLUTIONS } from '#contracts/application/preferences';
import type { ExportSettings } from '#contracts/export/export-scene';
import { ExportSuccessDialog } from '#shared/export/export-success-dialog.tsx';
import type { Picture, Pictures } from '#ui-kit/gallery/picture.ts';
import { DEFAULT_EXPORT_SETTINGS, GIF_SETTINGS } from '../export-settings';
import { ExportErrorDialog } from './export-error-dialog';
import { ExportProgressDialog } from './export-progress-dialog';
import { ExportSettingsForm } from './export-settings-form';
import { ExportSettingsPopover } from './export-settings-popover';

const nothing = () => {};

/**
 * The popover is held open by a fixed isOpen. The button and the form get the same settings and
 * disabled flag, and progress null must agree with isExporting false, since each component works
 * out its button label from its own prop.
 */
const popover = (settings: ExportSettings, disabled = false): Picture => ({
  width: 340,
  height: 620,
  waitMs: 300,
  show: () => (
    <div
      style={{ display: 'flex', minHeight: '100vh', padding: '16px 16px 0 56px', background: 'var(--surface-sidebar)' }}
    >
      <div style={{ flex: 1 }}>
        <ExportSettingsPopover
          resolution={settings.resolution}
          progress={null}
          disabled={disabled}
          onToggleExport={nothing}
          isOpen
          onOpenChange={nothing}
        >
          <ExportSettingsForm
            settings={settings}
            resolutions={EXPORT_RESOLUTIONS}
            estimate={{ seconds: 5528, megabytes: 151 }}
            isExporting={false}
            disabled={disabled}
            onChange={nothing}
            onToggleExport={nothing}
          />
        </ExportSettingsPopover>
      </div>
    </div>
  ),
});

/**
 * Puts a dialog before a plain backdrop that fills the viewport. The default height of 300 suits
 * the progress and success dialogs; the error dialogs ask for 560.
 */
const over = (dialog: ReactNode, height = 300): Picture => ({
  width: 560,
  height,
  show: () => <div style={{ height: '100vh', background: 'var(--surface-shell)' }}>{dialog}</div>,
});

/**
 * The percentage runs from 0 to 100, not from 0 to 1. The pictures below cover both ends and 58 in
 * between.
 */
const progress = (percent: number, secondsLeft: number) =>
  over(
    <ExportProgressDialog
      settings={DEFAULT_EXPORT_SETTINGS}
      progress={percent}
      secondsLeft={secondsLeft}
      onCancel={nothing}
    />,
  );

/**
 * The title and the message are the same in each failure, so the pictures differ just in the
 * length of the detail.
 */
const failure = (detail: string) =>
  over(
    <ExportErrorDialog
      error={{ title: 'Export failed', message: "The video export didn't finish successfully.", detail }}
      onClose={nothing}
    />,
    560,
  );

/**
 * Gives 16 log lines, numbered MB 0 to MB 15. With the heading and the blank line, the detail of
 * 'error-long' has 18 lines.
 */
const stack = Array.from(
  { length: 16 },
  (_, line) => `[h264 @ 0x55d0c1] error while decoding MB ${line} 41, bytestream -7`,
);

/**
 * For 'settings-gif', GIF_SETTINGS is spread last, so that its frame rate and resolution replace
 * the defaults, which the GIF rows don't offer.
 */
export default {
  'settings-mp4': popover(DEFAULT_EXPORT_SETTINGS),
  'settings-gif': popover({ ...DEFAULT_EXPORT_SETTINGS, format: 'gif', ...GIF_SETTINGS }),
  'settings-disabled': popover(DEFAULT_EXPORT_SETTINGS, true),
  'progress-start': progress(0, 27),
  'progress-midway': progress(58, 11),
  'progress-end': progress(100, 0),
  success: over(
    <ExportSuccessDialog
      filePath="/Demo.mp4"
      metaParts={['30FPS', '1080p']}
      onSaveProject={async () => null}
      onClose={nothing}
    />,
  ),
  error: failure('There is not enough room on the disk for the export in "/Users/ann/Lumarek".'),
  'error-long': failure(['Native export helper exited unexpectedly (1).', '', ...stack].join('\n')),
} satisfies Pictures;
