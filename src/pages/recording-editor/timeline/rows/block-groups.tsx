import { type ComponentType, type ReactElement, useMemo, useState } from 'react';
import { isSameList } from '../../document/pieces';
import { getToleranceFactor, snapToPixels } from '../geometry/block-metrics';
import type { Box } from '../geometry/timeline-scale';
import styles from './rows.module.css';

/** Largest number of blocks that slide to new places. Each frame lays them all out, and the eye can't follow more. */
export const MAX_SLIDING_BLOCKS = 40;
const GROUP_SIZE = 8;
/** A block that is this close to its exact place isn't moved. Otherwise many blocks would jitter with every edit. */
const POSITION_TOLERANCE_PX = 0.75;
/**
 * Change in the width of a group of blocks from which their props are computed again, even if the blocks are otherwise
 * the same.
 */
const RESIZED_FROM_PX = 0.2;

interface DescribedBlock<Props> {
  key: string;
  props: Props;
}

interface BlockGroupProps<Props> {
  Block: ComponentType<Props>;
  blocks: readonly DescribedBlock<Props>[];
  /** Position of the group in pixels. */
  offset: number;
  /** Whether one of the group's blocks must lie above the neighbouring groups. */
  isRaised: boolean;
}

function isSameBlock<Props extends object>(a: DescribedBlock<Props>, b: DescribedBlock<Props>): boolean {
  if (a.key !== b.key) return false;
  for (const name in a.props) if (!Object.is(a.props[name], b.props[name])) return false;
  return true;
}

function isSameGroup<Props extends object>(a: BlockGroupProps<Props>, b: BlockGroupProps<Props>): boolean {
  if (a.offset !== b.offset || a.isRaised !== b.isRaised || a.blocks.length !== b.blocks.length) return false;
  for (let index = 0; index < a.blocks.length; index++) {
    if (!isSameBlock(a.blocks[index]!, b.blocks[index]!)) return false;
  }
  return true;
}

function BlockGroup<Props extends object>({ Block, blocks, offset, isRaised }: BlockGroupProps<Props>) {
  // A transform avoids painting the group again, but would also keep a raised block below the next group.
  const style = isRaised ? { left: offset } : { transform: `translateX(${offset}px)` };
  const elements = useMemo(() => blocks.map(({ key, props }) => <Block key={key} {...props} />), [Block, blocks]);
  return (
    <div className={styles.group} style={offset === 0 ? undefined : style}>
      {elements}
    </div>
  );
}

/**
 * Start of a block's group in percent of the timeline's width, and the function that rounds the group's boxes to
 * pixels.
 */
export interface GroupPlace {
  origin: number;
  snap: (box: Box) => Box;
}

interface ShownGroup<Item, Props> {
  element: ReactElement<BlockGroupProps<Props>>;
  isBeingDragged: boolean;
  /**
   * Items whose blocks the group contains. `reach` is the width that the blocks took when their props were computed.
   */
  members: readonly Item[];
  reach: number;
}

interface BlockGroupsProps<Item, Props> {
  Block: ComponentType<Props>;
  items: readonly Item[];
  contentWidth: number;
  /** Returns where an item's block begins, in percent of the timeline's width. */
  getLeft: (item: Item) => number;
  isRaised: (item: Item) => boolean;
  /** Whether the item's block is being dragged. */
  isDragged: (item: Item) => boolean;
  /**
   * Values that determine the place of blocks. `look` has those for everything else. While both stay the same, only the
   * props of dragged blocks are computed again.
   */
  layout: readonly unknown[];
  look: readonly unknown[];
  /**
   * Whether an item's block differs only in its place. Only for rows without gaps, where the first block of a group
   * determines the places of the others.
   */
  isSame?: (item: Item, before: Item) => boolean;
  /** Returns the key and the props of an item's block. */
  describe: (item: Item, index: number, place: GroupPlace) => DescribedBlock<Props>;
}

const isNear = (box: Box, left: number, width: number, slack: number): boolean =>
  Math.abs(left - box.left) < slack && Math.abs(left + width - box.left - box.width) < slack;

/** Returns a function that rounds boxes to pixels. It reuses the previous box of a place if that is near enough. */
function useStableBoxes(contentWidth: number) {
  const [known] = useState(() => ({ contentWidth, boxes: new Map<number, Box>() }));
  if (known.contentWidth !== contentWidth) {
    known.contentWidth = contentWidth;
    known.boxes.clear();
  }
  const slack = (100 * POSITION_TOLERANCE_PX) / contentWidth;
  return (index: number, box: Box, origin: number): Box => {
    const last = known.boxes.get(index);
    if (last && isNear(box, last.left + origin, last.width, slack)) return last;
    const snapped = snapToPixels(box, contentWidth, origin);
    // Keeps the previous width, because moving a block costs less than resizing it.
    if (last && isNear(box, snapped.left + origin, last.width, slack)) snapped.width = last.width;
    known.boxes.set(index, snapped);
    return snapped;
  };
}

/**
 * The blocks of a row. An edit in a long project moves hundreds of them, so they are rendered in groups that move as a
 * whole or not at all. A block may therefore be a pixel beside its exact place.
 */
export function BlockGroups<Item, Props extends object>(inputs: BlockGroupsProps<Item, Props>) {
  const { Block, items, contentWidth, getLeft, isRaised, isDragged, isSame, describe } = inputs;
  const [shown] = useState(() => ({
    layout: [] as readonly unknown[],
    look: [] as readonly unknown[],
    groups: new Map<number, ShownGroup<Item, Props>>(),
  }));
  const layout = [items, ...inputs.layout];
  const look = [contentWidth, ...inputs.look];
  const looksSame = isSameList(look, shown.look);
  const isSteady = looksSame && isSameList(layout, shown.layout);
  Object.assign(shown, { layout, look });
  const getStableBox = useStableBoxes(contentWidth);
  const isLong = items.length > MAX_SLIDING_BLOCKS;
  const size = isLong ? GROUP_SIZE : Math.max(1, items.length);
  return Array.from({ length: Math.ceil(items.length / size) }, (_, group) => {
    const first = group * size;
    const members = items.slice(first, first + size);
    const known = shown.groups.get(first);
    const isBeingDragged = members.some(isDragged);
    const isAtRest = known && !isBeingDragged && !known.isBeingDragged;
    if (isAtRest && isSteady) return known.element;

    const origin = isLong ? getLeft(members[0]!) : 0;
    const offset = Math.round((origin / 100) * contentWidth);
    const next = items[first + size];
    const reach = (next ? getLeft(next) : 100) - origin;
    const isUnchanged =
      isAtRest &&
      looksSame &&
      isLong &&
      members.length === known.members.length &&
      members.every((item, index) => isSame?.(item, known.members[index]!)) &&
      Math.abs(reach - known.reach) < ((100 * RESIZED_FROM_PX) / contentWidth) * getToleranceFactor(group);
    if (isUnchanged) {
      const { props } = known.element;
      if (offset !== props.offset) known.element = <BlockGroup key={first} {...props} offset={offset} />;
      return known.element;
    }

    let place = first;
    const snap = (box: Box) =>
      isLong && !isRaised(items[place]!) ? getStableBox(place, box, origin) : snapToPixels(box, contentWidth, origin);
    const groupPlace = { origin, snap };
    const props: BlockGroupProps<Props> = {
      Block,
      blocks: members.map((item, index) => {
        place = first + index;
        return describe(item, place, groupPlace);
      }),
      offset,
      isRaised: members.some(isRaised),
    };
    // Keeps the previous element of a group that hasn't changed, so that the new props can be released.
    const isKept = known && isSameGroup(known.element.props, props);
    const element = isKept ? known.element : <BlockGroup key={first} {...props} />;
    shown.groups.set(first, { element, isBeingDragged, members, reach });
    return element;
  });
}
