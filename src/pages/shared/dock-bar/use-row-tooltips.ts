import { type FocusEvent, type MouseEvent, type RefObject, useState } from 'react';
import { useDockTooltipGroup } from '../dock-tooltip/dock-tooltip';

/** The horizontal centre of an element of the row, from the row's left edge. */
export function centreInRow(row: RefObject<HTMLElement | null>, element: Element): number {
  const { left, width } = element.getBoundingClientRect();
  return left + width / 2 - (row.current?.getBoundingClientRect().left ?? 0);
}

export type RowTooltips = ReturnType<typeof useRowTooltips>;

/** One tooltip for a group of buttons in a row. Where it stands is measured as the pointer or the keyboard comes. */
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
    /** What a button of the group takes. */
    anchor: (id: string) => ({
      onMouseEnter: ({ currentTarget }: MouseEvent) => enter(id, currentTarget),
      onMouseLeave: handleMouseLeave,
      onFocus: ({ currentTarget }: FocusEvent) => currentTarget.matches(':focus-visible') && enter(id, currentTarget),
      onBlur: handleMouseLeave,
    }),
  };
}
