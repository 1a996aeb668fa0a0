import assert from 'node:assert/strict';
import { until } from '../../../stand-ins/desktop/remote/deadline';
import type { RemoteWindow } from '../../../stand-ins/desktop/remote/remote-window';
import type { workWithTimeline } from '../editor-timeline';
import type { Lumarek } from '../machine';
import { type Clip, type Edits, listClips, listMoments, type Piece, readEdits, untilStepEnds } from './edits';

const MOST_STEPS_BACK = 49;

export interface Work {
  now: Edits;
  /** States that the user's files contain: the one that was last opened or saved, and those exported since. */
  safe: Edits[];
  /** Path of the project to which the editor saves. */
  project: string | null;
}

export interface Session extends Work {
  lumarek: Lumarek;
  /** Path of a picture for the steps that add one. */
  imagePath: string;
  window: RemoteWindow;
  timeline: ReturnType<typeof workWithTimeline>;
  /** States that Undo and Redo restore. */
  past: Edits[];
  future: Edits[];
}

export const isSame = (one: unknown, other: unknown) => {
  try {
    assert.deepEqual(one, other);
    return true;
  } catch {
    return false;
  }
};

export interface ExpectedClip extends Clip {
  /** Accepted difference between the expected and the actual end of a clip. */
  slack?: number;
}

interface Outcome {
  /** Parts of the project that the edit may change. */
  pieces: Piece[];
  /** Clips that must play after the edit; by default the same as before it. */
  clips?: ExpectedClip[];
  showsBlurred?: boolean;
}

/** Makes an edit, which must be a single undo step, and checks its result. */
export async function edit(session: Session, make: () => Promise<unknown>, { pieces, clips, showsBlurred }: Outcome) {
  const before = session.now;
  // Waits until the previous undo step has ended, because the edit would join it.
  await untilStepEnds(session.window, session.past.length);
  await make();
  const after = await until('the edit', async () => {
    const edits = await readEdits(session.window);
    return isSame(edits, before) ? undefined : edits;
  });
  for (const piece of Object.keys(before) as Piece[]) {
    if (!pieces.includes(piece)) assert.deepEqual(after[piece], before[piece], `"${piece}" changes, too.`);
  }

  const shown = listClips(after);
  const expected: ExpectedClip[] = clips ?? listClips(before);
  const isExpected = (clip: Clip, index: number) => {
    const { source, from, to, speed, slack = 0.1 } = expected[index]!;
    return (
      clip.source === source &&
      Math.abs(clip.from - from) < 0.1 &&
      Math.abs(clip.to - to) < slack &&
      clip.speed === speed
    );
  };
  const plays = `It plays ${JSON.stringify(shown)} instead of ${JSON.stringify(expected)}.`;
  assert.ok(shown.length === expected.length && shown.every(isExpected), plays);

  const momentsBefore = listMoments(before);
  for (const [moment, { isBlurred, cameraTime }] of listMoments(after)) {
    const was = momentsBefore.get(moment);
    const what = `At ${moment} s of the recording,`;
    assert.ok(isBlurred || showsBlurred || !was?.isBlurred, `${what} a blur no longer hides what it hid.`);
    assert.ok(cameraTime !== null || !was || was.cameraTime === null, `${what} the camera is gone.`);
    assert.ok(
      cameraTime === null || Math.abs(cameraTime - Number(moment.split(':')[1])) < 0.01,
      `${what} the camera is at ${cameraTime} s.`,
    );
  }
  Object.assign(session, { past: [...session.past, before].slice(-MOST_STEPS_BACK), now: after, future: [] });
}
