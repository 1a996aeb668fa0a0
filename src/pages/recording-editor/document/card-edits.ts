/*
 * Adds, moves, changes and removes title cards by returning a changed project. A card's place has
 * two parts: `sequenceIndex` names a cut, from 0 before the first segment up to the number of
 * segments, and `sequenceOrder` ranks the cards at one cut. Layer edits deal with two forms of
 * card, one with a list of layers and one whose only text sits in fields of the card itself. The
 * functions at the end turn a video time into a slot of the kind that `addCard` and `moveCard`
 * take.
 */
import type { Patch } from '#contracts/base/patch';
import type { VideoTime } from '#contracts/base/time-axes';
import type { FillerBlock, FillerImageLayer, FillerLayer, FillerTextLayer } from '#contracts/project/filler-block';
import { clamp } from '#render-model/base/numbers';
import { compareFillersWithinSequence, getNextFillerSequenceOrder } from '#render-model/timeline/filler-blocks';
import { TIME_TOLERANCE_SECONDS } from '#render-model/timeline/timeline-time';
import { getFillerLayers } from '#render-model/title-cards/title-card-layers';
import { getTimeMaps } from './derived';
import { changeById, changeEach, findById, groupBy, merge, removeById } from './pieces';
import { DEFAULT_FILLER_BLOCK, DEFAULT_FILLER_IMAGE_LAYER, DEFAULT_FILLER_TEXT_LAYER } from './project-defaults';
import type { RecordingProjectState as Project } from './recording-project';

type CardContent = Omit<FillerBlock, 'id' | 'sequenceIndex'>;
export type LayerPatch = Patch<FillerTextLayer> | Patch<FillerImageLayer>;

const clampSlot = (document: Project, slot: number) => clamp(slot, 0, document.videoSegments.length);

const inPlayOrder = (cards: readonly FillerBlock[]) =>
  [...cards].sort((a, b) => a.sequenceIndex - b.sequenceIndex || compareFillersWithinSequence(a, b));

/**
 * Moves title cards to other slots, which are the cuts between segments. Cards that meet in a slot keep their order.
 */
export function changeCardSlots(
  cards: readonly FillerBlock[],
  getSlot: (card: FillerBlock) => number,
): readonly FillerBlock[] {
  // Sorts before grouping, so that each group lists its cards in their old play order. `getSlot`
  // must give the same answer whenever it is asked about a card, or the lookup below finds no
  // group.
  const slots = groupBy(inPlayOrder(cards), getSlot);
  return changeEach(cards, (card) => {
    const sequenceIndex = getSlot(card);
    const neighbours = slots.get(sequenceIndex)!;
    // Renumbers only if a card in the group comes from another slot. If A from slot 1 and B from
    // slot 2 both go to slot 1, they get the orders 0 and 1. Cards that move together from one
    // slot keep their numbers.
    const hasMerged = neighbours.some((other) => other.sequenceIndex !== card.sequenceIndex);
    return merge(card, { sequenceIndex, ...(hasMerged && { sequenceOrder: neighbours.indexOf(card) }) });
  });
}

interface NewCard {
  id: string;
  slot: number;
  content?: CardContent;
  /** Title card behind which the new one is inserted. By default, the new card comes last at its cut. */
  afterId?: string | undefined;
}

export function addCard(document: Project, { id, slot, content = DEFAULT_FILLER_BLOCK, afterId }: NewCard): Project {
  const cards = document.fillerBlocks;
  const sequenceIndex = clampSlot(document, slot);
  // The new place comes after the spread because `moveCard` passes a whole card as content, with
  // its old slot and order.
  const card = { ...content, id, sequenceIndex, sequenceOrder: getNextFillerSequenceOrder(cards, sequenceIndex) };
  const order = inPlayOrder(cards.filter((other) => other.sequenceIndex === sequenceIndex));
  const afterIndex = order.findIndex((other) => other.id === afterId);
  // An `afterId` that is missing or belongs to a card at another cut also ends here, with the new
  // card last.
  if (afterIndex < 0) return merge(document, { fillerBlocks: [...cards, card] });
  // Inserting B behind A in [A, C] gives the orders A 0, B 1, C 2. Cards at other cuts stay as
  // they are.
  order.splice(afterIndex + 1, 0, card);
  return merge(document, {
    fillerBlocks: [...cards, card].map((other) =>
      order.includes(other) ? merge(other, { sequenceOrder: order.indexOf(other) }) : other,
    ),
  });
}

export const removeCard = (document: Project, id: string): Project =>
  merge(document, { fillerBlocks: removeById(document.fillerBlocks, id) });

export function moveCard(document: Project, id: string, slot: number): Project {
  const card = findById(document.fillerBlocks, id);
  if (!card || card.sequenceIndex === clampSlot(document, slot)) return document;
  // Removes the card first, so that its id doesn't occur twice. It comes last at the new cut.
  return addCard(removeCard(document, id), { id, slot, content: card });
}

const changeCard = (document: Project, id: string, change: (card: FillerBlock) => FillerBlock) =>
  merge(document, { fillerBlocks: changeById(document.fillerBlocks, id, change) });

export const updateCard = (document: Project, id: string, patch: Patch<FillerBlock>): Project =>
  changeCard(document, id, (card) => merge(card, patch));

export function addCardLayer(document: Project, id: string, layerId: string, type: FillerLayer['type']): Project {
  const layer = { ...(type === 'text' ? DEFAULT_FILLER_TEXT_LAYER : DEFAULT_FILLER_IMAGE_LAYER), id: layerId };
  // Stores the full list, even if the card had only its own text fields. From then on,
  // `updateCardLayer` changes the list and leaves those fields alone.
  return changeCard(document, id, (card) => ({ ...card, layers: [...getFillerLayers(card), layer] }));
}

/** Fields of a title card that contain its only text layer if the card has no list of layers. */
const OWN_TEXT_FIELDS: Partial<Record<string, keyof FillerBlock>> = {
  text: 'text',
  verticalAlignment: 'textVerticalAlignment',
  horizontalAlignment: 'textHorizontalAlignment',
  textAlign: 'textAlign',
  color: 'textColor',
  opacity: 'textOpacity',
  fontFamily: 'textFontFamily',
  fontWeight: 'textFontWeight',
  fontSize: 'textFontSize',
  animation: 'textAnimation',
  animationDuration: 'textAnimationDuration',
  animationSettings: 'textAnimationSettings',
  positionX: 'textPositionX',
  positionY: 'textPositionY',
  width: 'textWidth',
} satisfies Record<Exclude<keyof FillerTextLayer, 'id' | 'type'>, keyof FillerBlock>;

export const updateCardLayer = (document: Project, id: string, layerId: string, patch: LayerPatch): Project =>
  changeCard(document, id, (card) => {
    if (card.layers) return merge(card, { layers: changeById(card.layers, layerId, (layer) => merge(layer, patch)) });
    if (!findById(getFillerLayers(card), layerId)) return card;
    // Translates the patch to the card's own fields: `color` becomes `textColor`. Keys without a
    // counterpart, such as `id`, are dropped.
    const fields = Object.entries(patch).flatMap(([key, value]) =>
      OWN_TEXT_FIELDS[key] ? [[OWN_TEXT_FIELDS[key], value]] : [],
    );
    return merge(card, Object.fromEntries(fields));
  });

export const removeCardLayer = (document: Project, id: string, layerId: string): Project =>
  changeCard(document, id, (card) => {
    const layers = getFillerLayers(card);
    // Removing the last layer stores an empty list, which still counts as a list in
    // `updateCardLayer`.
    return findById(layers, layerId) ? { ...card, layers: removeById(layers, layerId) } : card;
  });

/** Returns the slot for a title card at a time: the cut there, or the cut after the segment. */
export function getSlotAtTime(document: Project, time: VideoTime): number {
  const { sortedSegments } = getTimeMaps(document);
  const next = sortedSegments.findIndex(({ endTime }) => time < endTime - TIME_TOLERANCE_SECONDS);
  if (next < 0) return sortedSegments.length;
  // With segments at 0–4 and 4–10 seconds, time 0 gives slot 0, time 2 and time 4 give slot 1, and
  // time 6 gives slot 2.
  return time <= sortedSegments[next]!.startTime + TIME_TOLERANCE_SECONDS ? next : next + 1;
}

/** Returns the first slot (cut between segments) without a title card, from the given time on. */
export function findFreeSlotFromTime(document: Project, time: VideoTime): number | null {
  const { sortedSegments, validFillerBlocks } = getTimeMaps(document);
  const occupied = new Set(validFillerBlocks.map(({ sequenceIndex }) => sequenceIndex));
  // Includes the slot behind the last segment. Slots before the given time aren't tried, so the
  // result can be null while an earlier one is free.
  for (let slot = getSlotAtTime(document, time); slot <= sortedSegments.length; slot += 1) {
    if (!occupied.has(slot)) return slot;
  }
  return null;
}
