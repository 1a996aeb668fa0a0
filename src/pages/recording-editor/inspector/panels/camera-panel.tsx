/*
 * Edits one camera segment, found by its id in the editor's document. Values are read through a
 * shallow selector and flow down as CameraFieldProps into the shared field groups; their patches
 * come back through a single onChange that calls the camera actions with the segment's id. Fields
 * for the transition appear only when there is a previous segment whose camera layout differs,
 * since they need its settings to work out the default duration.
 */
import type { CameraSettings, CameraTransitionStyle } from '#contracts/capture/camera-bubble';
import { isFiniteNumber } from '#render-model/base/numbers';
import {
  getCameraTransitionDefaultDuration,
  normalizeCameraTransitionStyle,
} from '#render-model/frame/camera-bubble-transitions';
import { listOptions } from '#ui-kit/fields/list-options.ts';
import { FieldRow } from '#ui-kit/layout/stacks.tsx';
import { NumberInput } from '#ui-kit/number-fields/number-input.tsx';
import { getActions } from '../../actions/editor-actions';
import { cameraLayoutsEqual, getPreviousCameraSettings } from '../../document/camera-edits';
import { getCameraSettings } from '../../document/derived';
import { useShallowEditorState } from '../../editor/use-editor-state';
import { ChoiceField, InspectorPanel, type PanelProps, SoftDivider } from '../inspector-panel';
import { CameraAlignmentFields, type CameraFieldProps, CameraPositionFields, CameraSizeFields } from './camera-fields';

/**
 * The choice asks whether the camera is shown, while the document stores the ids of hidden
 * segments. The value is therefore negated in both directions: picking 'No' yields isShown false
 * and calls setHidden(id, true).
 */
const YES_OR_NO = [
  { value: true, label: 'Yes' },
  { value: false, label: 'No' },
];
const TRANSITION_STYLES = listOptions<CameraTransitionStyle>({ ease: 'Fade', slide: 'Slide' });
/**
 * The panel compares mirrored with true, so a segment that has no such field shows as Standard.
 */
const ORIENTATIONS = [
  { value: false, label: 'Standard' },
  { value: true, label: 'Mirrored' },
];

/** Settings for the camera's transition from the previous segment. */
function TransitionFields({ settings, previous, onChange }: CameraFieldProps & { previous: CameraSettings }) {
  const { animationDuration, positionMode: nextPositionMode } = settings;
  // The normalized style is used for both the choice and the default duration, so the two can't
  // disagree about the current style.
  const transitionStyle = normalizeCameraTransitionStyle(settings.positionTransitionStyle);
  // A stored duration wins if it is a finite number, and that includes 0. Otherwise the field
  // shows a default that depends on both position modes and the style, so the number may change
  // when one of these does. The default is only displayed; it is stored once the user enters a
  // time.
  const seconds = isFiniteNumber(animationDuration)
    ? animationDuration
    : getCameraTransitionDefaultDuration({
        previousPositionMode: previous.positionMode,
        nextPositionMode,
        transitionStyle,
      });
  return (
    <>
      <ChoiceField
        label="Position Animation"
        options={TRANSITION_STYLES}
        value={transitionStyle}
        onChange={(positionTransitionStyle) => onChange({ positionTransitionStyle })}
      />
      <NumberInput
        label="Animation Time"
        unit="s"
        max={5}
        step={0.1}
        value={seconds}
        onChange={(animationDuration) => onChange({ animationDuration })}
      />
    </>
  );
}

export function CameraSettingsPanel({ editor, id }: PanelProps) {
  const { camera } = getActions(editor);
  // The selector builds a new object on each run, so the comparison has to look at its fields. A
  // plain identity check would see a change each time.
  const { settings, previous, hasSplits, isHidden } = useShallowEditorState(editor, ({ document }) => ({
    settings: getCameraSettings(document, id),
    previous: getPreviousCameraSettings(document, id),
    hasSplits: document.cameraSegments.length > 1,
    isHidden: document.hiddenCameraSegmentIds.includes(id),
  }));
  // Offers the visibility setting for a single camera segment, too, if the segment is hidden. The user must be able to
  // show it again.
  const showsVisibility = hasSplits || isHidden;
  // Binds the patches to this segment. The field groups and the orientation choice share this
  // object, so their edits take the same route to the document.
  const fields: CameraFieldProps = { settings, onChange: (patch) => camera.updateSettings(id, patch) };
  return (
    <InspectorPanel editor={editor} title="Camera Settings" onDelete={() => camera.remove(id)}>
      <FieldRow>
        <CameraAlignmentFields {...fields} />
      </FieldRow>
      {showsVisibility && (
        <ChoiceField
          label="Show Camera"
          options={YES_OR_NO}
          value={!isHidden}
          onChange={(isShown) => camera.setHidden(id, !isShown)}
        />
      )}
      {showsVisibility && <SoftDivider />}
      <CameraSizeFields {...fields} scaleLabel="Camera Size" />
      <SoftDivider />
      <CameraPositionFields {...fields} />
      {previous && !cameraLayoutsEqual(settings, previous) && <TransitionFields {...fields} previous={previous} />}
      <SoftDivider />
      <ChoiceField
        label="Camera Orientation"
        options={ORIENTATIONS}
        value={settings.mirrored === true}
        onChange={(mirrored) => fields.onChange({ mirrored })}
      />
    </InspectorPanel>
  );
}
