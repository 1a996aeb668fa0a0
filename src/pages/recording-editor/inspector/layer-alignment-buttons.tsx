/*
 * Translates the axis and position reported by the shared alignment buttons into the editor's own
 * alignment words, then calls the handler for that axis. Nothing is stored here; the caller
 * applies the alignment.
 */
import type { HorizontalAlignment, VerticalAlignment } from '#contracts/base/geometry';
import { CaptureAlignButtons } from '#ui-kit/buttons/capture-align-buttons.tsx';

/**
 * The axes differ in their word for the middle: `center` becomes `middle` vertically but stays
 * `center` horizontally.
 */
const VERTICAL_ALIGNMENTS = { start: 'top', center: 'middle', end: 'bottom' } as const;
const HORIZONTAL_ALIGNMENTS = { start: 'left', center: 'center', end: 'right' } as const;

interface LayerAlignmentButtonsProps {
  onAlignVertical: (alignment: VerticalAlignment) => void;
  onAlignHorizontal: (alignment: HorizontalAlignment) => void;
}

/** Buttons that align a layer with an edge or the centre of its frame. */
export const LayerAlignmentButtons = ({ onAlignVertical, onAlignHorizontal }: LayerAlignmentButtonsProps) => (
  <CaptureAlignButtons
    names={{ center: 'Align centre' }}
    onAlign={(axis, position) =>
      axis === 'vertical'
        ? onAlignVertical(VERTICAL_ALIGNMENTS[position])
        : onAlignHorizontal(HORIZONTAL_ALIGNMENTS[position])
    }
  />
);
