/*
 * Holds the steps with which a random walk edits an open project, and predicts what each edit
 * leaves behind. A typical step picks its target with `random`, works out the clips expected from
 * `session.now`, and hands `edit` the action together with the pieces it concerns and those clips.
 * If the target can't be reached on the timeline, such a step returns early and changes nothing.
 * `undo` and `redo` bypass `edit` and shift the session's `past`, `now` and `future` themselves,
 * while `look` only compares the preview with the model. The table at the end gives each step its
 * weight and the condition that its target picking relies on.
 */
import assert from 'node:assert/strict';
import { copyFileSync, rmSync } from 'node:fs';
import { until } from '../../../stand-ins/desktop/remote/deadline';
import { chooseFromMenu, choosingPath } from '../editor-projects';
import { shownFrame } from '../preview';
import type { Random, Step } from '../random-walk';
import { type Edits, frameAt, isCropped, listClips, listParts, NUMBERS_PLACE, type Piece } from './edits';
import { type ExpectedClip, edit, type Session } from './session';

type Take = Step<Session>['take'];

const button = (name: string) => ({ role: 'button', name });

/** Everything that moves or is deleted together with its footage. */
export const FOOTAGE: Piece[] = [
  'videoSegments',
  'segmentTrimBaselines',
  'fillerBlocks',
  'zoomPoints',
  'blurOverlays',
  'textOverlays',
  'imageOverlays',
  'videoAudioSegmentSettingsById',
  'segmentPaddingById',
  'removedVideoAudioSegmentIds',
  'cameraSegments',
  'cameraSettingsById',
  'voiceoverSegments',
];

/** Chooses a clip that shows at least this many seconds of the recording. */
function pickClip({ now }: Session, random: Random, leastSeconds = 0) {
  // Drops the parts without a clip, which are title cards, so that `index` counts clips only and
  // fits both `listClips` and the segment labels. The length is compared in seconds of the
  // recording, not of the timeline. If no clip is long enough, the pick finds nothing and reading
  // it fails, so callers depend on the condition of their step.
  const places = listParts(now).flatMap(({ clip, ...place }) => (clip ? [{ ...place, clip }] : []));
  const place = random.pick(places.filter(({ clip }) => clip.to - clip.from > leastSeconds));
  return { ...place, index: places.indexOf(place) };
}

const clipCount = ({ now }: Session) => now.videoSegments.length;
/**
 * Adds up the overlays of the whole project, wherever they lie in time. A limit on this sum is
 * therefore stricter than a limit on overlays at the same moment.
 */
const overlayCount = ({ now }: Session) => now.blurOverlays.length + now.textOverlays.length + now.imageOverlays.length;
const hasClip = (session: Session, leastSeconds: number) =>
  listClips(session.now).some(({ from, to }) => to - from > leastSeconds);

/** Runs `make`, which splits a clip at the playhead. */
async function divide(session: Session, random: Random, make: () => Promise<unknown>): Promise<void> {
  // More than two seconds of footage, cut between 30 % and 70 %, leave over half a second on both
  // sides.
  const { start, end, clip, index } = pickClip(session, random, 2);
  await session.timeline.clickRuler(start + (end - start) * (0.3 + random.below(0.4)));
  // Uses the time that the playhead really reached, as the click may land slightly beside the
  // requested place. Timeline seconds become recording seconds through the speed: for a clip from
  // 10 to 20 at speed 2 that starts at 4, a playhead at 6 gives 10 + 2 × 2 = 14, hence clips 10–14
  // and 14–20.
  const at = clip.from + ((await session.timeline.getTime()) - start) * clip.speed;
  const clips = listClips(session.now).toSpliced(index, 1, { ...clip, to: at }, { ...clip, from: at });
  await edit(session, make, { pieces: FOOTAGE, clips });
}

/**
 * Takes the button or the menu command with equal chance. Both must have the same result.
 */
const split: Take = (session, random) =>
  divide(session, random, () =>
    random.below(2) < 1 ? session.window.click(button('Split')) : chooseFromMenu(session.window, 'Edit', 'Split Clip'),
  );

/**
 * A card put in at the playhead cuts the clip there just as a split does. The card itself isn't
 * among the expected clips.
 */
const addCard: Take = (session, random) => divide(session, random, () => session.timeline.addAsset('Transition'));

/**
 * Labels count from 1 but indexes from 0, so index 0 is "Video segment 1".
 */
const segment = (index: number) => `[aria-label="Video segment ${index + 1}"]`;

const removeClip: Take = async (session, random) => {
  const { index } = pickClip(session, random);
  // Backspace acts on the selection, so the step ends here if the clip couldn't be selected.
  // Otherwise the key could delete something else.
  if (!(await session.timeline.select(segment(index)))) return;
  const clips = listClips(session.now).toSpliced(index, 1);
  await edit(session, () => session.window.press('Backspace'), { pieces: FOOTAGE, clips });
};

const changeSpeed: Take = async (session, random) => {
  const { clip, index } = pickClip(session, random);
  // Leaves out the present speed, so that the click is a real change. A clip at 1 can get 0.5, 1.5
  // or 2.
  const speed = random.pick([0.5, 1, 1.5, 2].filter((each) => each !== clip.speed));
  if (!(await session.timeline.select(segment(index)))) return;
  // Only the speed differs: the clip still shows the same part of the recording, but takes more or
  // less time on the timeline.
  const clips = listClips(session.now).with(index, { ...clip, speed });
  await edit(session, () => session.window.click(button(`${speed}x`)), {
    pieces: ['videoSegments', 'voiceoverSegments'],
    clips,
  });
};

/** Drags the end of a clip inwards. */
const trim: Take = async (session, random) => {
  const { lumarek, window, timeline, now } = session;
  const { start, end, clip, index } = pickClip(session, random, 2);
  // Width of the clip on the screen. The drag covers 20 % to 60 % of it, so the new end stays
  // inside the clip.
  const pixels = (await timeline.getX(end)) - (await timeline.getX(start));
  const handle = await timeline.findPlaceOn(`${segment(index)} ~ [data-handle=end]`);
  if (!handle) return;
  const pull = async () => {
    await lumarek.desktop.drag(handle, { x: handle.x - Math.round(pixels * (0.2 + random.below(0.4))), y: handle.y });
    // Confirms the trim, if the editor offers "Apply" in the inspector. It does so near the end of the timeline.
    const apply = button('Apply');
    if ((await window.count(apply)) > 0) await window.click(apply);
  };
  // Accepts any new end within the clip, because the scale of the drag depends on what was trimmed before.
  const clips: ExpectedClip[] = listClips(now);
  // Expresses the accepted range as its middle and half its width. For a clip from 10 to 20, that
  // is 15 with a slack of 5.
  clips[index] = { ...clip, to: (clip.from + clip.to) / 2, slack: (clip.to - clip.from) / 2 };
  await edit(session, pull, { pieces: FOOTAGE, clips });
};

/** Distance in which a title card attracts a dropped clip, with a tolerance for rounding. */
const CARD_REACH_PX = 34;

const move: Take = async (session, random) => {
  const { lumarek, window, timeline, now } = session;
  const { index } = pickClip(session, random);
  let target = pickClip(session, random);
  // Ends only if there is another clip to pick, so the step needs at least two.
  while (target.index === index) target = pickClip(session, random);
  const from = await timeline.findPlaceOn(segment(index));
  if (!from) return;
  // Drops the clip in the far part of the target, seen from where it comes, so that it lands
  // beyond the target. On a target from 10 to 20, that is 19 when moving right and 11 when moving
  // left.
  const share = target.index > index ? 0.9 : 0.1;
  const to = { x: await timeline.getX(target.start + share * (target.end - target.start)), y: from.y };
  // Number of clips to the left of the part that the loop looks at. A clip dropped at a card gets
  // this index, or one less if it came from the left, because its old place closes. With a card
  // after two clips, the first clip would get index 1 and the third would keep index 2.
  let slot = 0;
  for (const { start, end, clip } of listParts(now)) {
    if (clip) slot += 1;
    const isNear =
      to.x > (await timeline.getX(start)) - CARD_REACH_PX && to.x < (await timeline.getX(end)) + CARD_REACH_PX;
    // Gives up if the clip would be placed at this title card instead of the target.
    if (!clip && isNear && target.index !== (index < slot ? slot - 1 : slot)) return;
  }
  const carry = async () => {
    await lumarek.desktop.movePointer(from);
    await lumarek.desktop.call('sendPointer', { ...from, type: 'down', button: 'left', buttons: 1, clickCount: 1 });
    // The press alone has to start the drag. The move must wait for that, or it would come before
    // anything is being dragged.
    await window.waitFor({ css: '[data-dragged]' });
    await lumarek.desktop.call('sendPointer', { ...to, type: 'move', buttons: 1 });
    await lumarek.desktop.call('sendPointer', { ...to, type: 'up', button: 'left', buttons: 0, clickCount: 1 });
  };
  const clips = listClips(now);
  // Takes the clip out before putting it in, so that it ends up at the target's index in both
  // directions. Moving A to index 2 in A B C gives B C A, and moving C to index 0 gives C A B.
  const moved = clips.toSpliced(index, 1).toSpliced(target.index, 0, clips[index]!);
  await edit(session, carry, { pieces: FOOTAGE, clips: moved });
};

/**
 * Returns a number for a label, from 1 to the number of items. Only the length counts, so an array
 * of empty places will do.
 */
const pickNumber = (items: readonly unknown[], random: Random) => 1 + Math.floor(random.below(items.length));

/** Returns the trimmed clips with the part of the recording that each showed before. */
const listTrimmed = ({ now }: Session) =>
  now.videoSegments
    .toSorted((one, other) => one.startTime - other.startTime)
    .flatMap(({ id, startTime, endTime }, index) => {
      // Every segment needs a baseline under its id. With a baseline from 10 to 20, a segment from
      // 12 to 19 has lost 2 seconds before and 1 after. Differences up to 0.1 in total don't count
      // as a trim.
      const extent = now.segmentTrimBaselines[id]!;
      const [before, after] = [startTime - extent.startTime, extent.endTime - endTime];
      return before + after > 0.1 ? [{ index, before, after }] : [];
    });

const resetTrim: Take = async (session, random) => {
  const { lumarek, window, timeline, now } = session;
  // Fails on an empty list, so the step is possible only while some clip is trimmed.
  const { index, before, after } = random.pick(listTrimmed(session));
  const at = await timeline.findPlaceOn(segment(index));
  if (!at) return;
  const clips = listClips(now);
  const { from, to, ...clip } = clips[index]!;
  // Gives both ends back what they lost and keeps the rest, such as the speed: 12–19 with 2 before
  // and 1 after becomes 10–20.
  clips[index] = { ...clip, from: from - before, to: to + after };
  const choose = async () => {
    await lumarek.desktop.click(at, { button: 'right', window });
    await window.click({ role: 'menuitem', name: 'Reset Trim' });
  };
  await edit(session, choose, { pieces: FOOTAGE, clips });
};

const connect: Take = async (session) => {
  const { lumarek, window, timeline, now } = session;
  const control = '[aria-label^="Connect segments"]';
  // Having several clips isn't enough for this button to exist, so the step may find nothing to
  // do.
  if ((await window.count({ css: control })) === 0) return;
  const name = String(await window.evaluate(`document.querySelector('${control}').ariaLabel`));
  // The first number in the label is that of the clip to the left of the gap.
  const number = Number(/\d+/.exec(name));
  // Uses the middle of the longest part, so that the playhead isn't on the cut.
  const { start, end } = listParts(now).toSorted((one, other) => other.end - other.start - one.end + one.start)[0]!;
  await timeline.clickRuler((start + end) / 2);
  const press = async () => {
    // Rests the pointer on the gap between the clips, which opens and shows its button only then. An overlay may cover
    // the gap's middle.
    const gap = await timeline.findPlaceOn(`:has(> [aria-label="${name}"])`);
    // Fails the walk instead of skipping the step, because the edit is already under way here.
    assert.ok(gap, `"${name}" is covered.`);
    await lumarek.desktop.movePointer(gap, window);
    await window.click(button(name));
  };
  const clips = listClips(now);
  // Replaces two neighbours by one clip that runs from the start of the left one to the end of the
  // right one, with the left one's other values. For number 2, these are the clips at indexes 1
  // and 2.
  clips.splice(number - 1, 2, { ...clips[number - 1]!, to: clips[number]!.to });
  await edit(session, press, { pieces: FOOTAGE, clips });
};

const mute: Take = async (session, random) => {
  const number = pickNumber(session.now.videoSegments, random);
  if (!(await session.timeline.select(`[aria-label="Audio ${number}"]`))) return;
  // Lists no footage and no clips, since only the sound goes and the video segment stays.
  await edit(session, () => session.window.press('Backspace'), { pieces: ['removedVideoAudioSegmentIds'] });
};

const changeWallpaper: Take = async (session, random) => {
  const { window } = session;
  await window.click(button('Library'));
  const wallpaper = `[aria-label="Wallpaper ${pickNumber(Array(10), random)}"]`;
  // Choosing the present wallpaper again would change nothing, so there would be no edit to
  // expect.
  if ((await window.count({ css: `${wallpaper}[aria-pressed=true]` })) > 0) return;
  await edit(session, () => window.click({ css: wallpaper }), { pieces: ['settings'] });
};

/** Crops the lowest part of the video, or removes the crop. */
const crop: Take = async (session) => {
  const { window, now } = session;
  const pull = async () => {
    await window.click(button('Crop'));
    // Pulls the lower edge up by 60 pixels to crop. To remove the crop, it pulls down by 100,
    // further than it went up.
    await window.drag({ css: '[data-crop-region] [data-overlay-handle=s]' }, { x: 0, y: isCropped(now) ? 100 : -60 });
    await window.press('Enter');
  };
  await edit(session, pull, { pieces: ['cropRegion', 'blurOverlays', 'imageOverlays', 'textOverlays', 'zoomPoints'] });
};

/** Switches the camera between full screen and bubble. */
const changeCamera: Take = async (session, random) => {
  const { window, timeline, now } = session;
  const number = pickNumber(now.cameraSegments, random);
  if (!(await timeline.select(`[aria-label="Camera ${number}"]`))) return;
  // The numbers in the labels follow the start times, so the segments are sorted before the number
  // is turned into an id.
  const { id } = now.cameraSegments.toSorted((one, other) => one.startTime - other.startTime)[number - 1]!;
  // Names the position that the camera doesn't have yet, so that the click changes something.
  const position = now.cameraSettingsById[id]!.positionMode === 'screen' ? 'Canvas' : 'Screen';
  await edit(session, () => window.click(button(position)), { pieces: ['cameraSettingsById'] });
};

const selectCard = ({ timeline, now }: Session, random: Random) =>
  timeline.select(`[aria-label="Title card ${pickNumber(now.fillerBlocks, random)}"]`);

const copyCard: Take = async (session, random) => {
  if (!(await selectCard(session, random))) return;
  // Passes no clips, because copying a card leaves the footage as it is.
  await edit(session, () => session.window.press('Meta+d'), { pieces: ['fillerBlocks', 'voiceoverSegments'] });
};

const removeCard: Take = async (session, random) => {
  if (!(await selectCard(session, random))) return;
  await edit(session, () => session.window.press('Backspace'), { pieces: ['fillerBlocks', 'voiceoverSegments'] });
};

async function addOverlay(session: Session, random: Random, name: string, piece: Piece): Promise<void> {
  const { start, end } = pickClip(session, random, 2);
  // Puts the playhead somewhere on a clip and not on a title card.
  await session.timeline.clickRuler(start + (end - start) * random.below(1));
  await edit(session, () => session.timeline.addAsset(name), { pieces: [piece] });
}

const addBlur: Take = (session, random) => addOverlay(session, random, 'Blur Overlay', 'blurOverlays');

const addText: Take = async (session, random) => {
  const { window } = session;
  await addOverlay(session, random, 'Text Overlay', 'textOverlays');
  // The key goes to whatever has the focus, so the new overlay's text field must have it first.
  // Adding the overlay and typing the letter are two separate edits.
  await window.waitFor({ css: 'textarea:focus' });
  await edit(session, () => window.press(random.pick([...'abcdefgh'])), { pieces: ['textOverlays'] });
  // Leaves the text field. Otherwise the keys of later steps, such as Backspace, could end up in
  // the text.
  await window.click({ css: 'section[aria-label=Inspector] header' });
};

const addImage: Take = async (session, random) => {
  const { lumarek, window, imagePath } = session;
  await addOverlay(session, random, 'Image Overlay', 'imageOverlays');
  // Offers a copy to the file dialog, so that it can be deleted afterwards while `imagePath`
  // remains for further images.
  const pickedPath = `${imagePath}-picked.png`;
  copyFileSync(imagePath, pickedPath);
  const upload = () => choosingPath(lumarek, pickedPath, () => window.click({ text: 'Upload Image...' }));
  await edit(session, upload, { pieces: ['imageOverlays'] });
  // Deletes the chosen picture, because the project must have its own copy by now.
  rmSync(pickedPath);
};

const removeOverlay =
  (kind: 'text' | 'blur' | 'image'): Take =>
  async (session, random) => {
    const piece = `${kind}Overlays` as const;
    // Counts the overlays on the timeline, which doesn't show a blur over trimmed footage.
    const blocks = await session.window.count({ css: `[data-kind=${kind}]` });
    // The project can hold a blur that the timeline doesn't show, so this can be 0 although the
    // step was possible.
    if (blocks === 0) return;
    // Counts only siblings of this kind: 2 means the second text overlay, even if blurs or images
    // come before it.
    const block = `:nth-child(${pickNumber(Array(blocks), random)} of [data-kind=${kind}])`;
    if (!(await session.timeline.select(`${block} > [aria-label="${kind} overlay"]`))) return;
    await edit(session, () => session.window.press('Backspace'), { pieces: [piece], showsBlurred: kind === 'blur' });
  };

/** Records a voiceover of one second. */
const addVoiceover: Take = async (session, random) => {
  const { window, timeline } = session;
  // Keeps the start at least three seconds from the end, so that the take has room. On a timeline
  // of 10 seconds, it starts before 7.
  const start = random.below((await timeline.getLength()) - 3);
  await timeline.clickRuler(start);
  const speak = async () => {
    await chooseFromMenu(window, 'Edit', 'Add Voiceover');
    // The playhead shows how much has been recorded: a take that starts at 4 is stopped once the
    // time is past 5.
    await until('the take', async () => (await timeline.getTime()) > start + 1 || undefined, 40_000);
    await window.click(button('Stop Voiceover Recording'));
  };
  await edit(session, speak, { pieces: ['voiceoverSegments', 'audioTrackEnabled'] });
};

const removeVoiceover: Take = async (session) => {
  // The number is fixed, because a voiceover can be added only while there is none.
  if (!(await session.timeline.select('[aria-label="Voiceover 1"]'))) return;
  await edit(session, () => session.window.press('Backspace'), { pieces: ['voiceoverSegments', 'audioTrackEnabled'] });
};

const addZoom: Take = async (session, random) => {
  const { start, end } = pickClip(session, random, 4);
  // Stays in the first 30 % of a clip with over four seconds of footage, so that much of it
  // follows the playhead.
  await session.timeline.clickRuler(start + (end - start) * random.below(0.3));
  await edit(session, () => session.window.click(button('Add Zoom')), { pieces: ['zoomPoints'] });
};

const removeZoom: Take = async (session, random) => {
  const zoom = `[aria-label="Zoom ${pickNumber(session.now.zoomPoints, random)}"]`;
  if (!(await session.timeline.select(zoom))) return;
  // Cutting must remove a zoom just as deleting does.
  const keys = random.pick(['Backspace', 'Meta+x']);
  await edit(session, () => session.window.press(keys), { pieces: ['zoomPoints'] });
};

/** Chooses the command with its keys, in the editor's own menu or in the menu bar. */
function command({ lumarek, window }: Session, random: Random, name: 'Undo' | 'Redo', keys: string): Promise<void> {
  // Half of the time it presses the keys; the two menus get a quarter each.
  const way = random.below(4);
  if (way < 2) return window.press(keys);
  return way < 3 ? chooseFromMenu(window, 'Edit', name) : lumarek.desktop.menu('Edit', name);
}

const undo: Take = async (session, random) => {
  const { past, now, future } = session;
  // Moves the model one state back before the editor does the same. From past A B and now C, it
  // gets past A, now B and future C. An empty past would leave no present state, hence the
  // condition of this step.
  Object.assign(session, { past: past.slice(0, -1), now: past.at(-1), future: [now, ...future] });
  await command(session, random, 'Undo', 'Meta+z');
};

const redo: Take = async (session, random) => {
  const { past, now, future } = session;
  // The reverse of `undo`: from past A, now B and future C, it gets past A B, now C and an empty
  // future.
  Object.assign(session, { past: [...past, now], now: future[0], future: future.slice(1) });
  await command(session, random, 'Redo', 'Meta+Shift+z');
};

/** Checks that the preview shows the frame that the edits lead to. */
const look: Take = async ({ window, timeline, now }, random) => {
  // Stays out of the last 2 % of the timeline.
  await timeline.clickRuler(random.below(0.98) * (await timeline.getLength()));
  const expected = frameAt(now, await timeline.getTime());
  // There are three cases: undefined means that nothing can be checked here, null that no frame
  // number may be readable, and a number that this frame must appear.
  if (expected === undefined) return;
  await until(`frame ${expected} on the stage`, async () => {
    const shown = await shownFrame(window, NUMBERS_PLACE);
    if (expected === null) return shown === null || undefined;
    // Tolerates a neighbouring frame: if 120 is expected, 119 and 121 pass, but 122 doesn't.
    return (shown && Math.abs(shown.frame - expected) < 1.5) || undefined;
  });
};

/** Whether a voiceover is possible: not with the recording's own sound. */
const canSpeak = ({ hasRecordedAudio, voiceoverSegments }: Edits) =>
  !hasRecordedAudio && voiceoverSegments.length === 0;

/** The editor refuses more than two overlays at the same time. */
const hasRoomForOverlay = (session: Session) => overlayCount(session) < 2 && hasClip(session, 2);

/**
 * Dividing adds one clip, so this keeps the timeline at six clips at most. The length is the one
 * that `divide` asks of its clip.
 */
const canDivide = (session: Session) => clipCount(session) < 6 && hasClip(session, 2);

/**
 * Without a condition, the step is possible at any time.
 */
const step = (weight: number, take: Take, isPossible: (session: Session) => boolean = () => true): Step<Session> => ({
  weight,
  take,
  isPossible,
});

/** All steps that change the open project. */
export const EDIT_STEPS: Record<string, Step<Session>> = {
  split: step(6, split, canDivide),
  speed: step(3, changeSpeed),
  trim: step(4, trim, (session) => hasClip(session, 2)),
  move: step(4, move, (session) => clipCount(session) > 1),
  'remove-clip': step(2, removeClip, (session) => clipCount(session) > 1),
  'reset-trim': step(2, resetTrim, (session) => listTrimmed(session).length > 0),
  connect: step(2, connect, (session) => clipCount(session) > 1),
  mute: step(
    1,
    mute,
    ({ now }) => now.hasRecordedAudio && now.voiceoverSegments.length + now.removedVideoAudioSegmentIds.length === 0,
  ),
  wallpaper: step(1, changeWallpaper),
  crop: step(3, crop),
  camera: step(3, changeCamera, ({ now }) => now.cameraSegments.length > 0),
  card: step(3, addCard, (session) => canDivide(session) && session.now.fillerBlocks.length < 2),
  'copy-card': step(1, copyCard, ({ now }) => now.fillerBlocks.length === 1),
  'remove-card': step(2, removeCard, ({ now }) => now.fillerBlocks.length > 0),
  text: step(3, addText, hasRoomForOverlay),
  'remove-text': step(1, removeOverlay('text'), ({ now }) => now.textOverlays.length > 0),
  blur: step(4, addBlur, hasRoomForOverlay),
  'remove-blur': step(1, removeOverlay('blur'), ({ now }) => now.blurOverlays.length > 0),
  image: step(2, addImage, hasRoomForOverlay),
  'remove-image': step(1, removeOverlay('image'), ({ now }) => now.imageOverlays.length > 0),
  voiceover: step(1, addVoiceover, (session) => canSpeak(session.now) && hasClip(session, 4)),
  'remove-voiceover': step(1, removeVoiceover, ({ now }) => now.voiceoverSegments.length > 0),
  zoom: step(2, addZoom, (session) => session.now.zoomPoints.length < 1 && hasClip(session, 4)),
  'remove-zoom': step(1, removeZoom, ({ now }) => now.zoomPoints.length > 0),
  undo: step(8, undo, ({ past }) => past.length > 0),
  redo: step(6, redo, ({ future }) => future.length > 0),
  look: step(6, look),
};
