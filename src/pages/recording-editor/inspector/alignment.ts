/*
 * Translates the neutral positions of the align buttons into the project's vertical and horizontal
 * terms; for example, `start` means `top` or `left`.
 */
import type { HorizontalAlignment, VerticalAlignment } from '#contracts/base/geometry';
import type { AlignPosition } from '#ui-kit/buttons/capture-align-buttons.tsx';

export const VERTICAL_ALIGNMENTS: Record<AlignPosition, VerticalAlignment> = {
  start: 'top',
  center: 'middle',
  end: 'bottom',
};

export const HORIZONTAL_ALIGNMENTS: Record<AlignPosition, HorizontalAlignment> = {
  start: 'left',
  center: 'center',
  end: 'right',
};
