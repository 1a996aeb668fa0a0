import { type ComponentType, type ReactElement, useMemo, useState } from 'react';
import { isSameList } from '../../document/pieces';
import { getStagger, snapToPixels } from '../geometry/block-metrics';
import type { Box } from '../geometry/timeline-scale';
import styles from './rows.module.css';

/** Sliding lays every block out on every frame, and among more than this the eye can't follow one anyway. */
export const MAX_SLIDING_BLOCKS = 40;
const GROUP_SIZE = 8;
/** A block stays where it is until it is this far off. Rounded anew, many would go back and forth with every edit. */
const HELD_WITHIN_PX = 0.75;
/** A group of the same blocks is described anew when it has got wider or narrower by this. */
const RESIZED_FROM_PX = 0.2;

interface DescribedBlock<Props> {
  key: string;
  props: Props;
}

interface BlockGroupProps<Props> {
  Block: ComponentType<Props>;
  blocks: readonly DescribedBlock<Props>[];
  /** Where the group begins, in pixels. */
  offset: number;
  /** Whether one of its blocks lies over its neighbours. */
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
  // A transform keeps what is painted, but would also keep a raised block below the next group.
  const style = isRaised ? { left: offset } : { transform: `translateX(${offset}px)` };
  const elements = useMemo(() => blocks.map(({ key, props }) => <Block key={key} {...props} />), [Block, blocks]);
  return (
    <div className={styles.group} style={offset === 0 ? undefined : style}>
      {elements}
    </div>
  );
}

/** Where the group of a block begins, in percent of the content, and how its box is fitted to the pixels there. */
export interface GroupPlace {
  origin: number;
  snap: (box: Box) => Box;
}

interface ShownGroup<Item, Props> {
  element: ReactElement<BlockGroupProps<Props>>;
  isBeingDragged: boolean;
  /** What its blocks were described from, and how much room they took then. */
  members: readonly Item[];
  reach: number;
}

interface BlockGroupsProps<Item, Props> {
  Block: ComponentType<Props>;
  items: readonly Item[];
  contentWidth: number;
  /** Where an item's block begins, in percent of the content. */
  getLeft: (item: Item) => number;
  isRaised: (item: Item) => boolean;
  /** Whether a drag changes the item's block just now. */
  isDragged: (item: Item) => boolean;
  /**
   * All that the blocks follow from, apart from the drag: what places them, and what else they show. While both are the
   * same, only dragged blocks are described.
   */
  layout: readonly unknown[];
  look: readonly unknown[];
  /**
   * Whether an item's block is the same as before, apart from its place. Only for a row without gaps, where the places
   * in a group follow from that of its first block.
   */
  isSame?: (item: Item, before: Item) => boolean;
  /** What the block of an item is given. */
  describe: (item: Item, index: number, place: GroupPlace) => DescribedBlock<Props>;
}

const isNear = (box: Box, left: number, width: number, slack: number): boolean =>
  Math.abs(left - box.left) < slack && Math.abs(left + width - box.left - box.width) < slack;

/** Fits boxes to pixels, and gives the last one of a place again while it is still near enough. */
function useHeldBoxes(contentWidth: number) {
  const [known] = useState(() => ({ contentWidth, boxes: new Map<number, Box>() }));
  if (known.contentWidth !== contentWidth) {
    known.contentWidth = contentWidth;
    known.boxes.clear();
  }
  const slack = (100 * HELD_WITHIN_PX) / contentWidth;
  return (index: number, box: Box, origin: number): Box => {
    const last = known.boxes.get(index);
    if (last && isNear(box, last.left + origin, last.width, slack)) return last;
    const snapped = snapToPixels(box, contentWidth, origin);
    // Moving a block costs less than changing its width too.
    if (last && isNear(box, snapped.left + origin, last.width, slack)) snapped.width = last.width;
    known.boxes.set(index, snapped);
    return snapped;
  };
}

/**
 * The blocks of a row. An edit in a long project moves hundreds of them: groups that move as a whole, or not at all,
 * spare the browser from rendering and painting each one. A block can then be drawn a pixel beside its exact place.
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
  const held = useHeldBoxes(contentWidth);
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
      Math.abs(reach - known.reach) < ((100 * RESIZED_FROM_PX) / contentWidth) * getStagger(group);
    if (isUnchanged) {
      const { props } = known.element;
      if (offset !== props.offset) known.element = <BlockGroup key={first} {...props} offset={offset} />;
      return known.element;
    }

    let place = first;
    const snap = (box: Box) =>
      isLong && !isRaised(items[place]!) ? held(place, box, origin) : snapToPixels(box, contentWidth, origin);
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
    // A group that is the same keeps its element, so that the descriptions which told so can go at once.
    const isKept = known && isSameGroup(known.element.props, props);
    const element = isKept ? known.element : <BlockGroup key={first} {...props} />;
    shown.groups.set(first, { element, isBeingDragged, members, reach });
    return element;
  });
}
