/*
 * Renders the rows for stroke, shadow and inset, which share one pattern. Each shows values from
 * `video` and writes its complete settings object, made of the latest stored fields and the
 * changed one. The inset row does more: while an enabled inset has no colour, it asks for the main
 * colour of the screenshot's border and stores it through a separate writer.
 */
import { useEffect } from 'react';
import type { FrameInset, FrameSettings, FrameShadow, FrameStroke } from '#contracts/project/project-settings';
import { DEFAULT_SHADOW_SIZE, SHADOW_SIZE_MAX, SHADOW_SIZE_MIN } from '#render-model/frame/shadow-geometry';
import { Switcher } from '#ui-kit/buttons/segmented-control.tsx';
import { ToggleRow } from '#ui-kit/buttons/toggle-row.tsx';
import { listOptions } from '#ui-kit/fields/list-options.ts';
import { InputSlider } from '#ui-kit/number-fields/input-slider.tsx';
import { ColorField } from '../color/color-field';
import { ColorOpacityRow } from '../color/color-opacity-row';
import { FALLBACK_EDGE_COLOR, useEdgeColor } from './use-edge-color';
import type { SettingsWriter } from './use-settings-writer';

interface FrameRowProps {
  video: FrameSettings;
  write: SettingsWriter;
  showEyedropper: boolean;
}

const STROKE_POSITIONS = listOptions<NonNullable<FrameStroke['position']>>({ outside: 'Outside', inside: 'Inside' });

/**
 * Has no colour, because that depends on the screenshot. An inset written before the border colour
 * is known therefore stays without one, which `InsetRow` detects.
 */
const DEFAULT_INSET = { enabled: false, width: 12, opacity: 100 };

export function StrokeRow({ video: { stroke }, write, showEyedropper }: FrameRowProps) {
  // Merges into the latest stroke, not the rendered one, so that a change made since the last
  // render isn't lost.
  const change = (fields: Partial<FrameStroke>) =>
    write.video({ stroke: { ...write.latest().video.stroke, ...fields } });
  return (
    <ToggleRow label="Stroke" enabled={stroke.enabled} onToggle={() => change({ enabled: !stroke.enabled })}>
      <InputSlider name="Stroke width" value={stroke.width} min={1} max={20} onChange={(width) => change({ width })} />
      <ColorField
        title="Stroke Color"
        color={stroke.color}
        opacity={stroke.opacity}
        showEyedropper={showEyedropper}
        onColorChange={(color) => change({ color })}
        onOpacityChange={(opacity) => change({ opacity })}
      />
      <Switcher
        options={STROKE_POSITIONS}
        value={stroke.position ?? 'outside'}
        onChange={(position) => change({ position })}
      />
    </ToggleRow>
  );
}

/**
 * The fallbacks for size, colour and opacity are only displayed. Changing one field doesn't store
 * the fallbacks of the others.
 */
export function ShadowRow({ video: { shadow }, write, showEyedropper }: FrameRowProps) {
  const change = (fields: Partial<FrameShadow>) =>
    write.video({ shadow: { ...write.latest().video.shadow, ...fields } });
  return (
    <ToggleRow label="Shadow" enabled={shadow.enabled} onToggle={() => change({ enabled: !shadow.enabled })}>
      <InputSlider
        name="Shadow size"
        value={shadow.size ?? DEFAULT_SHADOW_SIZE}
        min={SHADOW_SIZE_MIN}
        max={SHADOW_SIZE_MAX}
        unit="%"
        onChange={(size) => change({ size })}
      />
      <ColorOpacityRow
        title="Shadow Color"
        color={shadow.color ?? '#000000'}
        opacityName="Shadow opacity"
        opacity={shadow.opacity ?? 50}
        minOpacity={1}
        picksOpacity
        showEyedropper={showEyedropper}
        onColorChange={(color) => change({ color })}
        onOpacityChange={(opacity) => change({ opacity })}
      />
    </ToggleRow>
  );
}

/**
 * Later spreads win: defaults, border colour, stored inset, then the change. With no stored inset,
 * a border colour of #202020 and a new width of 30, the result is disabled, 30 wide, with opacity
 * 100 and colour #202020. A colour that is already stored beats the border colour.
 */
const writeInset = (write: SettingsWriter, edgeColor: string | undefined, fields: Partial<FrameInset>) =>
  write.video({
    inset: { ...DEFAULT_INSET, ...(edgeColor && { color: edgeColor }), ...write.latest().video.inset, ...fields },
  });

/** Controls for the inset, a band around the screenshot. By default, it has the colour of the screenshot's border. */
export function InsetRow({
  video: { inset },
  write,
  writeAutomatically,
  showEyedropper,
  sourcePath,
}: FrameRowProps & { writeAutomatically: SettingsWriter; sourcePath: string | undefined }) {
  const isEnabled = inset?.enabled ?? false;
  // A disabled inset may lack a colour without anything being written to the document.
  const lacksColor = isEnabled && !inset?.color;
  const edgeColor = useEdgeColor(sourcePath, lacksColor);
  // Storing the colour makes `lacksColor` false, so the effect doesn't write again.
  // `FALLBACK_EDGE_COLOR` isn't stored by this effect, as it serves just the colour field below.
  useEffect(() => {
    // Stores the colour without an undo step, which would be added again after each undo.
    if (lacksColor && edgeColor) writeInset(writeAutomatically, edgeColor, { color: edgeColor });
  }, [lacksColor, edgeColor, writeAutomatically]);

  return (
    <ToggleRow label="Inset" enabled={isEnabled} onToggle={() => writeInset(write, edgeColor, { enabled: !isEnabled })}>
      <InputSlider
        name="Inset width"
        value={inset?.width ?? DEFAULT_INSET.width}
        min={1}
        max={100}
        onChange={(width) => writeInset(write, edgeColor, { width })}
      />
      <ColorField
        title="Inset Color"
        color={inset?.color ?? edgeColor ?? FALLBACK_EDGE_COLOR}
        showEyedropper={showEyedropper}
        onColorChange={(color) => writeInset(write, edgeColor, { color })}
      />
    </ToggleRow>
  );
}
