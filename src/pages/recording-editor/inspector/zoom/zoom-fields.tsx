/** Fields that zooms and presets have in common. */

import { useState } from 'react';
import type { ZoomEdgeSettings, ZoomMode, ZoomPresetSettings } from '#contracts/project/zoom-point';
import {
  clampZoomLevel,
  DEFAULT_ZOOM_TRANSITION_SECONDS,
  getRoundedCornerSafeInset,
  MAX_AUTO_ZOOM_EDGE_PADDING_PX,
  MAX_ZOOM_LEVEL,
  resolveAutoZoomEdgePaddingPx,
  resolveAutoZoomSnapToVideoEdge,
} from '#render-model/zoom/zoom-settings';
import { ToggleRow } from '#ui-kit/buttons/toggle-row.tsx';
import { listOptions } from '#ui-kit/fields/list-options.ts';
import { InputSlider } from '#ui-kit/number-fields/input-slider.tsx';
import { NumberInput } from '#ui-kit/number-fields/number-input.tsx';
import { ChoiceField, SoftDivider } from '../inspector-panel';

export interface ZoomFieldProps {
  /**
   * Loose enough for a zoom as well as a preset. A missing or null `animationDuration` stands for
   * the default time.
   */
  zoom: ZoomEdgeSettings & { mode: ZoomMode; zoomLevel: number; animationDuration?: number | null };
  /** Corner radius of the video's frame. */
  borderRadius: number;
  /**
   * Receives just the fields that change, so the caller has to merge the patch into the zoom or
   * preset.
   */
  onChange: (patch: Partial<ZoomPresetSettings>) => void;
}

const MODES = listOptions<ZoomMode>({ auto: 'Auto', manual: 'Manual' });

export function ZoomModeField({ zoom, borderRadius, onChange }: ZoomFieldProps) {
  // Goes along with a switch to "auto", so that the resolved edge settings are stored with the
  // mode. For "manual" the spread of `false` adds nothing, and the patch is the mode alone.
  const edge = {
    snapToVideoEdge: resolveAutoZoomSnapToVideoEdge(zoom),
    snapToVideoEdgePadding: resolveAutoZoomEdgePaddingPx(zoom, borderRadius),
  };
  return (
    <ChoiceField
      label="Zoom Mode"
      options={MODES}
      value={zoom.mode}
      onChange={(mode) => onChange({ mode, ...(mode === 'auto' && edge) })}
    />
  );
}

/**
 * Converts between a zoom factor and a percentage: level 1.5 is shown as 150, and picking 180
 * reports 1.8. The level is clamped in both directions, and rounding hides fractions such as 1.15
 * * 100 = 114.99999999999999.
 */
export const ZoomScaleSlider = ({ zoom, onChange }: ZoomFieldProps) => (
  <InputSlider
    label="Zoom Scale"
    unit="%"
    min={100}
    max={100 * MAX_ZOOM_LEVEL}
    step={10}
    value={Math.round(100 * clampZoomLevel(zoom.zoomLevel))}
    onChange={(percent) => onChange({ zoomLevel: clampZoomLevel(percent / 100) })}
  />
);

function SnapToEdgeRow({ zoom, borderRadius, onChange }: ZoomFieldProps) {
  const isOn = resolveAutoZoomSnapToVideoEdge(zoom);
  // Turning the switch on stores this resolved value together with the flag. Turning it off
  // patches the flag alone and leaves a stored padding as it is.
  const padding = resolveAutoZoomEdgePaddingPx(zoom, borderRadius);
  return (
    <ToggleRow
      label="Snap to Video Edge"
      enabled={isOn}
      onToggle={() =>
        onChange(isOn ? { snapToVideoEdge: false } : { snapToVideoEdge: true, snapToVideoEdgePadding: padding })
      }
    >
      <InputSlider
        name="Edge padding"
        unit="px"
        min={-MAX_AUTO_ZOOM_EDGE_PADDING_PX}
        max={getRoundedCornerSafeInset(borderRadius)}
        value={padding}
        onChange={(snapToVideoEdgePadding) => onChange({ snapToVideoEdgePadding })}
      />
    </ToggleRow>
  );
}

/**
 * Switch for an animation time that differs from the default. Once open, it stays open, or else stepping past the
 * default would close it.
 */
function ZoomAnimationTimeToggle({ zoom, onChange }: ZoomFieldProps) {
  const seconds = zoom.animationDuration ?? DEFAULT_ZOOM_TRANSITION_SECONDS;
  const [isOpened, setOpened] = useState(false);
  // The tolerance keeps a rounding error in a stored time from counting as a time of its own.
  const isOpen = isOpened || Math.abs(seconds - DEFAULT_ZOOM_TRANSITION_SECONDS) > 1e-6;

  function toggle(): void {
    // Closing needs both steps: with a time that differs from the default, the switch would stay
    // open on `isOpened` being false alone. Opening changes no setting.
    setOpened(!isOpen);
    if (isOpen) onChange({ animationDuration: DEFAULT_ZOOM_TRANSITION_SECONDS });
  }

  function change(animationDuration: number): void {
    // A switch that is open merely because of its stored time still has `isOpened` false, so the
    // first edit has to pin it.
    setOpened(true);
    onChange({ animationDuration });
  }

  return (
    <ToggleRow label="Animation Time" enabled={isOpen} onToggle={toggle}>
      <NumberInput
        label="Animation Time"
        showLabel={false}
        unit="s"
        min={0.1}
        max={2}
        step={0.1}
        value={Number(seconds.toFixed(1))}
        onChange={change}
      />
    </ToggleRow>
  );
}

/**
 * Outside auto mode the two conditions leave `false` in their places, so the animation switch
 * keeps its position among the children and with it its `isOpened` state.
 */
export const ZoomMotionFields = (props: ZoomFieldProps) => (
  <>
    <SoftDivider />
    {props.zoom.mode === 'auto' && <SnapToEdgeRow {...props} />}
    {props.zoom.mode === 'auto' && <SoftDivider />}
    <ZoomAnimationTimeToggle {...props} />
  </>
);
