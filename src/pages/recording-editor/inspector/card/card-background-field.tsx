/*
 * Edits the background of a title card, which is a color, a gradient or an uploaded image. The
 * button shows the current background and opens the picker, and what is picked there is turned
 * into a patch for the parent. Nothing about the background is stored here: the picker's values
 * are derived from the card on each render, so they follow edits made elsewhere.
 */
import { useState } from 'react';
import type { Patch } from '#contracts/base/patch';
import type { FillerBlock } from '#contracts/project/filler-block';
import type { FrameSettings } from '#contracts/project/project-settings';
import { normalizeHexColor } from '#render-model/base/colors';
import { buildFillerGradientCss, getFillerGradientStops } from '#render-model/timeline/filler-blocks';
import { getFillerBackgroundUrl } from '#render-model/title-cards/title-card-layers';
import { CustomColorButton } from '#shared/color/custom-color-button.tsx';
import { CustomColorPicker } from '#shared/color/custom-color-picker.tsx';
import { type GradientState, nearestDirectionIndex, toCssAngle } from '#shared/color/gradient-state.ts';
import type { AnchorRect } from '#ui-kit/dialogs/side-modal.tsx';
import { FieldGroup } from '#ui-kit/fields/field-group.tsx';
import { DEFAULT_FILLER_BLOCK } from '../../document/project-defaults';

const DEFAULT_GRADIENT_ANGLE = 135;

/**
 * Base of the color and gradient patches. The explicit `undefined` values remove what is left of
 * an image or an earlier gradient. It must be spread first, because a gradient patch sets some of
 * these fields again.
 */
const PLAIN_FILL: Patch<FillerBlock> = {
  backgroundMode: 'fill',
  backgroundUploadUrl: undefined,
  backgroundSecondaryColor: undefined,
  backgroundGradientAngle: undefined,
  backgroundGradientStops: undefined,
};

/**
 * Returns a gradient only if there are at least two stops; with fewer, the card counts as plainly
 * colored. The stop ids come from the position, so they stay the same between renders as long as
 * the order does.
 */
function gradientOf(card: FillerBlock): GradientState | undefined {
  const stops = getFillerGradientStops(card).map((stop, index) => ({ ...stop, id: `stop-${index}` }));
  const directionIndex = nearestDirectionIndex(toCssAngle(card.backgroundGradientAngle ?? DEFAULT_GRADIENT_ANGLE));
  return stops.length >= 2 ? { stops, directionIndex } : undefined;
}

interface CardBackgroundFieldProps {
  card: FillerBlock;
  videoSettings: FrameSettings;
  onChange: (patch: Patch<FillerBlock>) => void;
}

export function CardBackgroundField({ card, videoSettings, onChange }: CardBackgroundFieldProps) {
  // Doubles as the open state: the picker is shown while there is a rectangle to anchor it to, and
  // null closes it.
  const [anchorRect, setAnchorRect] = useState<AnchorRect | null>(null);
  const color = normalizeHexColor(card.backgroundColor, DEFAULT_FILLER_BLOCK.backgroundColor);
  const wallpaperUploadUrl = getFillerBackgroundUrl(card) ?? undefined;
  const gradient = gradientOf(card);
  // Matters only without an image. A card with both an image and gradient stops opens on the image
  // tab, and its gradient is passed on as inactive. This can happen because choosing an image
  // leaves the color and gradient fields untouched.
  const fillTab = gradient ? 'gradient' : 'color';
  return (
    <FieldGroup label="Background">
      <CustomColorButton
        name="Background"
        snapshot={{ color, wallpaperUploadUrl, gradientCss: buildFillerGradientCss(card) }}
        onOpen={setAnchorRect}
      />
      {anchorRect && (
        <CustomColorPicker
          title="Background"
          side="left"
          anchorRect={anchorRect}
          onClose={() => setAnchorRect(null)}
          videoSettings={videoSettings}
          initialTab={wallpaperUploadUrl ? 'image' : fillTab}
          color={color}
          onColorChange={(picked) => onChange({ ...PLAIN_FILL, backgroundColor: normalizeHexColor(picked, color) })}
          initialGradient={gradient}
          gradientIsActive={gradient !== undefined && !wallpaperUploadUrl}
          onGradientChange={(report) =>
            onChange({
              ...PLAIN_FILL,
              backgroundColor: report.color,
              backgroundSecondaryColor: report.secondaryColor,
              backgroundGradientAngle: report.canvasAngle,
              backgroundGradientStops: report.stops,
            })
          }
          wallpaperUploadUrl={wallpaperUploadUrl}
          onImageChange={(backgroundUploadUrl) => onChange({ backgroundMode: 'upload', backgroundUploadUrl })}
        />
      )}
    </FieldGroup>
  );
}
