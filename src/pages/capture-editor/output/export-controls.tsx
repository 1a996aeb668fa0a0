/*
 * Renders the buttons that copy and export the screenshot, with a popover for the export's format
 * and scale. The components only pass clicks to `output` and show the progress that it publishes
 * in its state. Settings take another way: the popover hands a change to the editor, and the
 * label, the switches and the size estimate are then read back from the document store. A running
 * save, as reported by the editor's view, blocks both buttons and closes the popover.
 */
import { Popover } from '@base-ui/react/popover';
import { SlidersHorizontal, X } from 'lucide-react';
import { useRef, useState } from 'react';
import { CAPTURE_EXPORT_SCALES, type CaptureExportFormat } from '#contracts/project/capture-manifest';
import { useStore } from '#page-services/store';
import { ExportEstimateInfo } from '#shared/export/export-estimate-info.tsx';
import { IconButton } from '#ui-kit/buttons/icon-button.tsx';
import { PrimaryButton } from '#ui-kit/buttons/primary-button.tsx';
import { Switcher } from '#ui-kit/buttons/segmented-control.tsx';
import { ModalShell } from '#ui-kit/dialogs/modal-shell.tsx';
import { useTriggerFocusReturn } from '#ui-kit/dialogs/use-focus-return.ts';
import { FieldGroup } from '#ui-kit/fields/field-group.tsx';
import { listOptions } from '#ui-kit/fields/list-options.ts';
import { CaptureCopyIcon, CaptureCopySuccessIcon } from '#ui-kit/icons/copy-icons.tsx';
import { Tooltip } from '#ui-kit/menus/tooltip.tsx';
import { stacking } from '#ui-kit/stacking.ts';
import type { CaptureEditorHandle } from '../controller/capture-editor-handle';
import { normalizeCaptureExportFormat } from '../document/capture-defaults';
import type { CaptureOutput } from './capture-output';
import { estimateExportSize } from './estimate-export-size';
import styles from './top-bar.module.css';

export interface OutputProps {
  editor: CaptureEditorHandle;
  output: CaptureOutput;
}

/**
 * The failed state keeps the plain tooltip, because the button can be pressed again. The failure
 * itself is told by the red cross and by the announcement.
 */
const COPY_TOOLTIPS = { idle: 'Copy', copying: 'Copying...', copied: 'Copied!', error: 'Copy' };
/**
 * Only a finished attempt has a text. It goes into an `output` element, which is a live region, so
 * screen readers speak it when it changes from empty to a result.
 */
const COPY_ANNOUNCEMENTS = { idle: '', copying: '', copied: 'Copied!', error: "Couldn't copy the screenshot." };

const FORMATS = listOptions<CaptureExportFormat>({ png: 'PNG', jpg: 'JPG' });
/**
 * A scale of 2, for example, is offered as "2x", the same form that the export button shows.
 */
const SCALES = CAPTURE_EXPORT_SCALES.map((value) => ({ value, label: `${value}x` }));

export function CopyButton({ editor, output }: OutputProps) {
  const isSaving = useStore(editor.view, (view) => view.isSaving);
  const copy = useStore(output.state, (state) => state.copy);
  // React leaves out an attribute whose value is undefined, so only the icon of the present state
  // carries `data-shown`. All four icons stay mounted, and a change of state moves just the
  // attribute. With `copying`, for example, the ring has it and the other three don't.
  const shownWhile = (wanted: typeof copy) => ({ 'data-shown': copy === wanted ? '' : undefined });
  return (
    <>
      <Tooltip text={COPY_TOOLTIPS[copy]}>
        <button
          type="button"
          className={styles.copy}
          aria-label="Copy screenshot to clipboard"
          aria-busy={copy === 'copying'}
          disabled={isSaving}
          onClick={output.copy}
        >
          <CaptureCopyIcon {...shownWhile('idle')} />
          <svg
            className={styles.ring}
            viewBox="0 0 20 20"
            width="20"
            height="20"
            aria-hidden
            {...shownWhile('copying')}
          >
            <circle cx="10" cy="10" r="8" pathLength="1" />
          </svg>
          <CaptureCopySuccessIcon {...shownWhile('copied')} />
          <X size={20} color="var(--danger-text)" {...shownWhile('error')} />
        </button>
      </Tooltip>
      <output className={styles.announcement}>{COPY_ANNOUNCEMENTS[copy]}</output>
    </>
  );
}

/**
 * Starts an export with the stored settings, or opens the popover to change them first. Both
 * export buttons call the same `output.exportImage`, which gets no settings from here.
 */
export function ExportButton({ editor, output }: OutputProps) {
  const isSaving = useStore(editor.view, (view) => view.isSaving);
  const isExporting = useStore(output.state, (state) => state.isExporting);
  const scale = useStore(editor.store, ({ data }) => data.exportSettings.scale);
  // The stored format is normalized on reading, so that the label and the switch agree on the same
  // value.
  const format = useStore(editor.store, ({ data }) => normalizeCaptureExportFormat(data.exportSettings.format));
  // The estimate is derived from the whole document, not just from the scale and format shown
  // here.
  const size = useStore(editor.store, ({ data }) => estimateExportSize(data));
  // The popover is anchored to the whole split button, so its end lines up with the outer edge and
  // not with the small settings button.
  const button = useRef<HTMLDivElement>(null);
  const [isOpen, setIsOpen] = useState(false);
  const { trigger, finalFocus } = useTriggerFocusReturn();
  // The popup is rendered through a portal, outside the `inert` element, so it would stay usable
  // during a save if it weren't closed here. Setting state while rendering makes React render
  // again at once, and the check of `isOpen` keeps that from repeating endlessly.
  if (isSaving && isOpen) setIsOpen(false);
  // Each switch passes only its own field, so the change must be merged into the other export
  // settings.
  const change = editor.changeExportSettings;

  return (
    <div ref={button} className={styles.export} inert={isSaving}>
      <button type="button" className={styles.start} aria-busy={isExporting} onClick={output.exportImage}>
        Export <span>{`${scale}x ${format.toUpperCase()}`}</span>
      </button>
      <Popover.Root open={isOpen} onOpenChange={setIsOpen}>
        <Popover.Trigger
          ref={trigger}
          render={
            <IconButton title="Export settings" className={styles.settings} radius={9}>
              <SlidersHorizontal size={17} />
            </IconButton>
          }
        />
        <Popover.Portal>
          <Popover.Positioner anchor={button} align="end" sideOffset={8} style={{ zIndex: stacking.appMenu }}>
            <Popover.Popup aria-label="Export settings" finalFocus={finalFocus}>
              <ModalShell
                title="Export settings"
                closeLabel="Close export settings"
                style={{ width: 260 }}
                onClose={() => setIsOpen(false)}
              >
                <FieldGroup label="Export As">
                  <Switcher options={FORMATS} value={format} onChange={(next) => change({ format: next })} />
                </FieldGroup>
                <FieldGroup label="Output Scale">
                  <Switcher options={SCALES} value={scale} onChange={(next) => change({ scale: next })} />
                </FieldGroup>
                <PrimaryButton onClick={output.exportImage}>Export File</PrimaryButton>
                <ExportEstimateInfo size={size} />
              </ModalShell>
            </Popover.Popup>
          </Popover.Positioner>
        </Popover.Portal>
      </Popover.Root>
    </div>
  );
}
