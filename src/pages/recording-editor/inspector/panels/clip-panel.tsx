/*
 * Edits one video clip and lists the overlays that lie over it, each row opening that overlay's
 * own settings. The selector reads the clip together with document-wide values, and the overlay
 * rows are then filtered by time during rendering. Edits go to the segment actions under the
 * clip's id. Several controls depend on whether the document has other clips: a sole clip can't be
 * deleted and gets no padding field.
 */
import { getOwn } from '#contracts/base/get-own';
import type { Span } from '#render-model/timeline/timeline-spans';
import { spansOverlap, TIME_TOLERANCE_SECONDS } from '#render-model/timeline/timeline-time';
import { FieldGroup } from '#ui-kit/fields/field-group.tsx';
import { InputSlider } from '#ui-kit/number-fields/input-slider.tsx';
import { getActions } from '../../actions/editor-actions';
import { getPaddingLimit } from '../../document/derived';
import { findById } from '../../document/pieces';
import { useShallowEditorState } from '../../editor/use-editor-state';
import { ChoiceField, InspectorPanel, LinkRow, type PanelProps, SoftDivider, SwitchField } from '../inspector-panel';
import styles from './panels.module.css';

/**
 * Speeds are stored as plain factors, with labels such as '0.5x'. A clip without a speed is shown
 * as 1x.
 */
const SPEEDS = [0.5, 1, 1.5, 2].map((value) => ({ value, label: `${value}x` }));

export function ClipSettingsPanel({ editor, id }: PanelProps) {
  const { segments, overlays } = getActions(editor);
  // Takes the overlay arrays whole and leaves the filtering to the render. A filtered array would
  // be new on each run, and the shallow comparison would then report a change even if nothing had
  // changed.
  const state = useShallowEditorState(editor, ({ document }) => ({
    segment: findById(document.videoSegments, id),
    hasOthers: document.videoSegments.length > 1,
    blurOverlays: document.blurOverlays,
    imageOverlays: document.imageOverlays,
    textOverlays: document.textOverlays,
    ownPadding: getOwn(document.segmentPaddingById, id),
    padding: document.settings.video.padding,
    paddingLimit: getPaddingLimit(document),
    cursorMode: document.cursorSettings.mode,
    isCursorHidden: document.hiddenCursorSegmentIds.includes(id),
  }));
  const { segment, hasOthers, ownPadding, paddingLimit } = state;
  // The id may no longer match a clip, for example after its removal. This return must stay below
  // the hook, because React needs the same hooks to run in each render.
  if (!segment) return null;

  const overlaps = (overlay: Span) => spansOverlap(segment, overlay);
  // Lists a text overlay only under the clip in which it starts, whereas blur and image overlays
  // appear under each clip they overlap. For a clip from 10 to 20, an overlay from 8 to 12
  // overlaps but starts 2 seconds early, so as text it is left out unless the tolerance is that
  // large. The tolerance keeps a start that lies a tiny bit before the clip.
  const startsInside = (overlay: Span) =>
    overlaps(overlay) && overlay.startTime >= segment.startTime - TIME_TOLERANCE_SECONDS;
  const overlayRows = [
    ...state.blurOverlays
      .filter(overlaps)
      .map(({ id }) => (
        <LinkRow
          key={id}
          name="Blur Overlay"
          thumbnail={{ pattern: 'stripes' }}
          onClick={() => overlays.blur.openSettings(id)}
        />
      )),
    ...state.imageOverlays
      .filter(overlaps)
      .map(({ id, src }) => (
        <LinkRow
          key={id}
          name="Image Overlay"
          thumbnail={src ? { src } : { pattern: 'checkers' }}
          onClick={() => overlays.image.openSettings(id)}
        />
      )),
    ...state.textOverlays
      .filter(startsInside)
      .map(({ id }) => (
        <LinkRow
          key={id}
          name="Text Overlay"
          thumbnail={{ badge: 'T' }}
          onClick={() => overlays.text.openSettings(id)}
        />
      )),
  ];

  // Padding shows the clip's own value, or else the global one, capped at the limit: own 80 with a
  // limit of 60 shows 60, and no own value with a global 40 shows 40. An own padding of 0 counts
  // as set, so it also offers the reset, which stores undefined. The cursor switch stays available
  // for a sole clip whose cursor is hidden, so that it can be shown again.
  return (
    <InspectorPanel
      editor={editor}
      title="Clip Settings"
      onDelete={() => segments.remove(id)}
      deleteDisabled={!hasOthers}
    >
      {overlayRows.length > 0 && (
        <>
          <FieldGroup label="Overlays">{overlayRows}</FieldGroup>
          <SoftDivider />
        </>
      )}
      <ChoiceField
        label="Speed"
        options={SPEEDS}
        value={segment.speed ?? 1}
        onChange={(speed) => segments.update(id, { speed })}
      />
      {hasOthers && (
        <>
          <SoftDivider />
          <FieldGroup>
            <InputSlider
              label="Padding"
              unit="px"
              max={paddingLimit}
              value={Math.min(ownPadding ?? state.padding, paddingLimit)}
              onChange={(padding) => segments.setPadding(id, padding)}
            />
            {ownPadding !== undefined && (
              <button type="button" className={styles.textButton} onClick={() => segments.setPadding(id, undefined)}>
                Reset to global
              </button>
            )}
          </FieldGroup>
        </>
      )}
      {(hasOthers || state.isCursorHidden) && state.cursorMode === 'smooth' && (
        <>
          <SoftDivider />
          <SwitchField
            label="Hide Cursor"
            value={state.isCursorHidden}
            onChange={(isHidden) => segments.setCursorHidden(id, isHidden)}
          />
        </>
      )}
    </InspectorPanel>
  );
}
