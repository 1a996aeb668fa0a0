import { type ComponentType, memo } from 'react';
import styles from './rows.module.css';

/** Sliding lays every block out on every frame, and among more than this the eye can't follow one anyway. */
export const MAX_SLIDING_BLOCKS = 40;
const GROUP_SIZE = 8;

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

const isSameGroup = <Props extends object>(a: BlockGroupProps<Props>, b: BlockGroupProps<Props>): boolean =>
  a.offset === b.offset &&
  a.isRaised === b.isRaised &&
  a.blocks.length === b.blocks.length &&
  a.blocks.every((block, index) => isSameBlock(block, b.blocks[index]!));

function PlainBlockGroup<Props extends object>({ Block, blocks, offset, isRaised }: BlockGroupProps<Props>) {
  // A transform keeps what is painted, but would also keep a raised block below the next group.
  const style = isRaised ? { left: offset } : { transform: `translateX(${offset}px)` };
  return (
    <div className={styles.group} style={offset === 0 ? undefined : style}>
      {blocks.map(({ key, props }) => (
        <Block key={key} {...props} />
      ))}
    </div>
  );
}

const BlockGroup = memo(PlainBlockGroup, isSameGroup) as typeof PlainBlockGroup;

interface BlockGroupsProps<Item, Props> {
  Block: ComponentType<Props>;
  items: readonly Item[];
  contentWidth: number;
  /** Where an item's block begins, in percent of the content. */
  getLeft: (item: Item) => number;
  isRaised: (item: Item) => boolean;
  /** What the block of an item is given. Its box begins at the origin. */
  describe: (item: Item, index: number, origin: number) => DescribedBlock<Props>;
}

/**
 * The blocks of a row. An edit in a long project moves hundreds of them: groups that move as a whole, or not at all,
 * spare the browser from rendering and painting each one. A block can then be drawn a pixel beside its exact place.
 */
export function BlockGroups<Item, Props extends object>(inputs: BlockGroupsProps<Item, Props>) {
  const { Block, items, contentWidth, getLeft, isRaised, describe } = inputs;
  const isLong = items.length > MAX_SLIDING_BLOCKS;
  const size = isLong ? GROUP_SIZE : Math.max(1, items.length);
  return Array.from({ length: Math.ceil(items.length / size) }, (_, group) => {
    const first = group * size;
    const members = items.slice(first, first + size);
    const origin = isLong ? getLeft(members[0]!) : 0;
    return (
      <BlockGroup
        key={first}
        Block={Block}
        blocks={members.map((item, index) => describe(item, first + index, origin))}
        offset={Math.round((origin / 100) * contentWidth)}
        isRaised={members.some(isRaised)}
      />
    );
  });
}
