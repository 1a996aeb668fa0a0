/*
 * Shows the settings of one zoom, found by its id in the document. Every field reports a patch,
 * which goes to the `zooms` actions and comes back as a new document. The mode decides which
 * fields appear: the position field belongs to manual zooms, and the hold switch depends on
 * `canHoldZoom`.
 */
import type { Patch } from '#contracts/base/patch';
import type { ZoomPoint } from '#contracts/project/zoom-point';
import { Switcher } from '#ui-kit/buttons/segmented-control.tsx';
import { FieldGroup } from '#ui-kit/fields/field-group.tsx';
import { getActions } from '../../actions/editor-actions';
import { findById } from '../../document/pieces';
import { canHoldZoom } from '../../document/zoom-edits';
import { useDocument } from '../../editor/use-editor-state';
import { InspectorPanel, type PanelProps, SoftDivider, SwitchField } from '../inspector-panel';
import { ZoomModeField, ZoomMotionFields, ZoomScaleSlider } from './zoom-fields';
import { ZoomPositionField } from './zoom-position-field';

const ZOOM_LEVEL_OPTIONS = [1.5, 2, 2.5].map((value) => ({ value, label: `${value * 100}` }));

export function ZoomSettingsPanel({ editor, id }: PanelProps) {
  const { zooms } = getActions(editor);
  // Takes the whole document because the position field and `canHoldZoom` need it, so any change
  // to the document renders the panel again.
  const document = useDocument(editor, (whole) => whole);
  const zoom = findById(document.zoomPoints, id);
  // The id may outlive its zoom, for example right after a deletion, and the panel then shows
  // nothing.
  if (!zoom) return null;

  const change = (patch: Patch<ZoomPoint>) => zooms.update(id, patch);
  // The mode field replaces this `onChange` after the spread. A switch to manual also stores
  // "video-based", or else a zoom without a position mode would open on the grid.
  const fields = { zoom, borderRadius: document.settings.video.borderRadius, onChange: change };
  return (
    <InspectorPanel editor={editor} title="Zoom Settings" onDelete={() => zooms.remove(id)}>
      <ZoomModeField
        {...fields}
        onChange={(patch) => change(patch.mode === 'manual' ? { ...patch, zoomPositionMode: 'video-based' } : patch)}
      />
      {zoom.mode === 'manual' && (
        <ZoomPositionField document={document} zoom={zoom} onChange={change} onBeginDrag={editor.beginDrag} />
      )}
      <FieldGroup>
        <ZoomScaleSlider {...fields} />
        <Switcher options={ZOOM_LEVEL_OPTIONS} value={zoom.zoomLevel} onChange={(zoomLevel) => change({ zoomLevel })} />
      </FieldGroup>
      <ZoomMotionFields {...fields} />
      {canHoldZoom(document, zoom) && (
        <>
          <SoftDivider />
          <SwitchField
            label="Hold Zoom (no zoom out)"
            value={zoom.holdZoom === true}
            onChange={(holdZoom) => change({ holdZoom })}
          />
        </>
      )}
    </InspectorPanel>
  );
}
