/*
 * Shows dialogs, each open on a plain page of the same size. `over` turns a dialog element into a
 * picture, and the default export names the results. The dialogs get fixed texts and handlers that
 * do nothing, so a click on a button here carries out no action. Only `PanelWithQuestion` has
 * state, because its dialog needs an element that exists after the first render.
 */
import { PaintBucket, Trash2 } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { IconButton } from '../buttons/icon-button';
import { AppDialog, AppDialogButton } from '../dialogs/app-dialog';
import { ConfirmDialog } from '../dialogs/confirm-dialog';
import { InfoDialog } from '../dialogs/info-dialog';
import { ModalShell } from '../dialogs/modal-shell';
import { UnsavedChangesDialog } from '../dialogs/unsaved-changes-dialog';
import { TextField } from '../fields/text-field';
import { PanelSurface } from '../layout/panel-surface';
import { InputSlider } from '../number-fields/input-slider';
import { NumberInput } from '../number-fields/number-input';
import type { Picture, Pictures } from './picture';

const nothing = () => {};

/**
 * Takes a finished element, so the dialog's props are fixed when the module loads; React renders
 * it only once `show` is called.
 */
const over = (dialog: ReactNode): Picture => ({
  width: 640,
  height: 420,
  // The full viewport height keeps the background behind the whole page even if the dialog takes
  // up no space in the layout.
  show: () => <div style={{ height: '100vh', background: 'var(--surface-shell)' }}>{dialog}</div>,
});

function PanelWithQuestion() {
  // State instead of a ref object, because the dialog needs a second render. At first `panel` is
  // null; when the surface mounts, `setPanel` receives its element, and the render that follows
  // passes it as `container`. Filling a ref object would not cause that render.
  const [panel, setPanel] = useState<HTMLDivElement | null>(null);
  // Measured against the page of 640 × 420, the inset leaves the panel 440 × 340, so its edges
  // stay visible around the question.
  return (
    <PanelSurface ref={setPanel} tone="floating" style={{ position: 'absolute', inset: '40px 100px', padding: 24 }}>
      <TextField defaultValue="Ann" style={{ width: 220 }} />
      <ConfirmDialog
        container={panel}
        title="Delete your account?"
        description="This permanently deletes your Lumarek account."
        confirmLabel="Delete account"
        destructive
        onConfirm={nothing}
        onCancel={nothing}
      />
    </PanelSurface>
  );
}

/**
 * `delete-account` and `in-a-panel` ask the same question: the first is disabled with a progress
 * text on its button, the second is enabled and has a container.
 */
export default {
  unsaved: over(<UnsavedChangesDialog kind="recording" onDiscard={nothing} onCancel={nothing} />),
  'delete-account': over(
    <ConfirmDialog
      title="Delete your account?"
      description="This permanently deletes your Lumarek account, synced presets, and usage data. Projects saved on this Mac are not deleted."
      detail="This action cannot be undone."
      confirmLabel="Deleting…"
      cancelLabel="Keep account"
      destructive
      disabled
      onConfirm={nothing}
      onCancel={nothing}
    />,
  ),
  error: over(
    <InfoDialog
      title="Couldn't start recording"
      description="The display that you chose is no longer connected."
      onClose={nothing}
    />,
  ),
  exported: over(
    <AppDialog
      title={
        <>
          Export<span style={{ opacity: 0.5 }}> • 30FPS • 1080p</span>
        </>
      }
      description="Exported successfully."
      onClose={nothing}
      footer={
        <>
          <AppDialogButton tone="secondary">Save project</AppDialogButton>
          <AppDialogButton>Open in Finder</AppDialogButton>
        </>
      }
    />,
  ),
  preset: over(
    <AppDialog
      title="Preset settings"
      onClose={nothing}
      footer={
        <>
          <AppDialogButton tone="destructive" aria-label="Delete preset" style={{ marginRight: 'auto' }}>
            <Trash2 size={16} />
          </AppDialogButton>
          <AppDialogButton tone="secondary">Cancel</AppDialogButton>
          <AppDialogButton>Save</AppDialogButton>
        </>
      }
    >
      <InputSlider label="Padding" value={64} onChange={nothing} />
    </AppDialog>,
  ),
  'in-a-panel': over(<PanelWithQuestion />),
  sheet: over(
    <ModalShell
      title="Animation settings"
      onClose={nothing}
      action={
        <IconButton title="Apply to all layers" size={28} chromeOpacity={0.6}>
          <PaintBucket size={16} />
        </IconButton>
      }
      style={{ position: 'absolute', top: 32, left: 178 }}
    >
      <NumberInput label="Delay" value={0.25} step={0.05} unit="s" onChange={nothing} />
      <NumberInput label="Animation Time" value={0.6} step={0.05} unit="s" onChange={nothing} />
      <NumberInput label="Y Offset" value={24} min={-200} unit="px" onChange={nothing} />
    </ModalShell>,
  ),
} satisfies Pictures;
