import { type FocusEvent, type MouseEvent, type RefObject, useState } from 'react';
import { useDockTooltipGroup } from '../dock-tooltip/dock-tooltip';

/** Returns the horizontal centre of an element, relative to the row's left edge. */
export function centreInRow(row: RefObject<HTMLElement | null>, element: Element): number {
  const { left, width } = element.getBoundingClientRect();
  return left + width / 2 - (row.current?.getBoundingClientRect().left ?? 0);
}

export type RowTooltips = ReturnType<typeof useRowTooltips>;

/** Manages one tooltip for a group of buttons. Its position is measured when a button is hovered or focused. */
export function useRowTooltips(row: RefObject<HTMLElement | null>) {
  const { visibleId, handleMouseEnter, handleMouseLeave, clearTooltip } = useDockTooltipGroup();
  const [left, setLeft] = useState<number | string>('50%');

  const enter = (id: string, button: Element) => {
    setLeft(centreInRow(row, button));
    handleMouseEnter(id);
  };

  return {
    visibleId,
    left,
    clear: clearTooltip,
    /** Returns the event handlers for a button of the group. */
    anchor: (id: string) => ({
      onMouseEnter: ({ currentTarget }: MouseEvent) => enter(id, currentTarget),
      onMouseLeave: handleMouseLeave,
      onFocus: ({ currentTarget }: FocusEvent) => currentTarget.matches(':focus-visible') && enter(id, currentTarget),
      onBlur: handleMouseLeave,
    }),
  };
}
