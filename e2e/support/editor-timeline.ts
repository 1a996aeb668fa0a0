import type { Point } from '../../src/contracts/base/geometry';
import { until } from '../../stand-ins/desktop/remote/deadline';
import type { RemoteWindow } from '../../stand-ins/desktop/remote/remote-window';
import { EDITOR_ROOT } from './editor-handle';
import type { Lumarek } from './machine';
import { DEFAULT_VIDEO_PLACE, shownFrame } from './preview';

const FPS = 30;
const PLAYHEAD_TIME = '[aria-label=Playhead] > :nth-child(2)';
/** Distance from the playhead in which a press would drag it: half the width of its time label, and some space. */
const PLAYHEAD_REACH_PX = 40;

/** Uses the timeline like a person. Times are those of the finished video. */
export function workWithTimeline({ desktop }: Lumarek, editor: RemoteWindow) {
  const readPlayhead = async (attribute: string) =>
    Number(await editor.evaluate(`document.querySelector('[aria-label=Playhead]').getAttribute('aria-${attribute}')`));
  const getTime = () => readPlayhead('valuenow');
  const getLength = () => readPlayhead('valuemax');

  async function getX(time: number): Promise<number> {
    const [left, width] = (await editor.evaluate(`(() => {
      const { left, width } = document.querySelector('[data-part=content]').getBoundingClientRect();
      return [left / innerWidth, width / innerWidth];
    })()`)) as [number, number];
    const { bounds } = editor.record;
    return Math.round(bounds.x + bounds.width * (left + (width * time) / (await getLength())));
  }

  const untilPlayheadIsAt = (time: number) =>
    until(`the playhead at ${time} s`, async () => Math.abs((await getTime()) - time) < 0.1 || undefined);

  /**
   * Finds a position on a block that isn't covered, for instance by overlays or the neighbours' handles. Returns null
   * if there is none.
   */
  async function findPlaceOn(block: string): Promise<Point | null> {
    const place = (await editor.evaluate(`(async () => {
      const block = document.querySelector(${JSON.stringify(block)});
      // Animations that move the block to its new position after an edit.
      const glides = document.getAnimations().filter(({ effect }) => effect.target.contains(block));
      await Promise.allSettled(glides.map(({ finished }) => finished));
      const { x, y, width, height } = block.getBoundingClientRect();
      const shares = [0.5, 0.35, 0.65, 0.2, 0.8, 0.1, 0.9];
      const points = shares.flatMap((down) => shares.map((across) => [x + across * width, y + down * height]));
      const free = points.find((point) => block.contains(document.elementFromPoint(...point)));
      return free ? [free[0] / innerWidth, free[1] / innerHeight] : null;
    })()`)) as [number, number] | null;
    const { x, y, width, height } = editor.record.bounds;
    return place && { x: Math.round(x + width * place[0]), y: Math.round(y + height * place[1]) };
  }

  return {
    getTime,
    getLength,
    getX,
    untilPlayheadIsAt,
    findPlaceOn,
    /** Selects a block. Returns false if there is no position to click on. */
    async select(block: string): Promise<boolean> {
      const at = await findPlaceOn(block);
      if (!at) return false;
      await desktop.click(at, { window: editor });
      await editor.waitFor({ css: `${block}[aria-pressed=true]` });
      return true;
    },
    async clickRuler(time: number): Promise<void> {
      const clickAt = async (target: number) => {
        const { y } = await editor.place({ css: PLAYHEAD_TIME });
        await desktop.click({ x: await getX(target), y });
        await untilPlayheadIsAt(target);
      };
      // Moves the playhead away first. Its time label is on the ruler, where a press would drag the playhead.
      const { x } = await editor.place({ css: PLAYHEAD_TIME });
      if (Math.abs((await getX(time)) - x) < PLAYHEAD_REACH_PX) {
        const length = await getLength();
        const aside = (3 * PLAYHEAD_REACH_PX * length) / ((await getX(length)) - (await getX(0)));
        await clickAt(time + aside < length ? time + aside : time - aside);
      }
      await clickAt(time);
    },
    /**
     * Waits until the preview shows the frame of the source video that is `ahead` seconds after the playhead's time.
     */
    untilSourceShows: (ahead: number, at = DEFAULT_VIDEO_PLACE) =>
      until(`the source ${ahead} s ahead of the playhead`, async () => {
        const [shown, time] = [await shownFrame(editor, at), await getTime()];
        return (shown && Math.abs(shown.frame - (time + ahead) * FPS) < 1.5) || undefined;
      }),
    async addAsset(name: string): Promise<void> {
      await editor.click({ role: 'button', name: 'Add new asset' });
      await editor.click({ role: 'button', name });
      await editor.waitUntilGone({ text: 'Soundtrack' });
    },
  };
}

/** Reads the document without properties that the editor adds in the background. */
export const readDocument = async (editor: RemoteWindow) =>
  JSON.parse(String(await editor.evaluate(`JSON.stringify(${EDITOR_ROOT}.editor.getDocument())`)), (key, value) =>
    /Waveform|source(Video)?Dimensions|sourceDurations/.test(key) ? undefined : value,
  );
