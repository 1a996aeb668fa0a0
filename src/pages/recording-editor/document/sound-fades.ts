/*
 * Fades at the end of the recording's own sound. Every part of a split clip keeps the clip's fade, so that the end of the
 * sound fades whichever part is deleted. Neighbouring clips that fade therefore share one fade, at the end of the last.
 */
import { getOwn } from '#contracts/base/get-own';
import type { AudioSettings } from '#contracts/project/audio-settings';
import { getSegmentSourceIndex } from '#render-model/timeline/segment-sources';
import { derive, getTimeMaps } from './derived';
import { merge } from './pieces';
import type { ById } from './recording-project';

/** Lists the ids of neighbouring clips of one file that all fade, in playing order. Title cards end a row. */
const getFadingRows = derive(
  ['videoSegments', 'fillerBlocks', 'videoAudioSegmentSettingsById', 'audioTrackSettings'],
  (pieces): readonly (readonly string[])[] => {
    const { sortedSegments, validFillerBlocks } = getTimeMaps(pieces);
    const cardSlots = new Set(validFillerBlocks.map(({ sequenceIndex }) => sequenceIndex));
    const rows: string[][] = [];
    for (const [slot, segment] of sortedSegments.entries()) {
      const { id } = segment;
      const settings = getOwn(pieces.videoAudioSegmentSettingsById, id) ?? pieces.audioTrackSettings;
      if (!settings.fadeOutEnabled) continue;
      const before = sortedSegments[slot - 1];
      const row = rows.at(-1);
      const continuesRow =
        before !== undefined &&
        row?.at(-1) === before.id &&
        getSegmentSourceIndex(before) === getSegmentSourceIndex(segment) &&
        !cardSlots.has(slot);
      if (continuesRow) row!.push(id);
      else rows.push([id]);
    }
    return rows;
  },
);

/** Returns the ids of all clips that share a clip's fade, or an empty list if the clip doesn't fade. */
export const getFadingRow = (document: Parameters<typeof getFadingRows>[0], id: string): readonly string[] =>
  getFadingRows(document).find((row) => row.includes(id)) ?? [];

/** Returns the clips' sound settings for playback and export. Only the last audible clip of a row fades. */
export const getHeardAudioSettings = derive(
  [
    'videoSegments',
    'fillerBlocks',
    'videoAudioSegmentSettingsById',
    'audioTrackSettings',
    'removedVideoAudioSegmentIds',
  ],
  (pieces): ById<AudioSettings> => {
    const { videoAudioSegmentSettingsById: settingsById, audioTrackSettings } = pieces;
    const muted = new Set(pieces.removedVideoAudioSegmentIds);
    const settingsOf = (id: string) => getOwn(settingsById, id) ?? audioTrackSettings;
    // A clip that begins at volume 0 is heard if its fade makes it louder.
    const isAudible = (id: string) => !muted.has(id) && Math.max(settingsOf(id).volume, settingsOf(id).endVolume) > 0;
    const unfaded = getFadingRows(pieces).flatMap((row) => {
      const last = row.findLast(isAudible);
      return row.filter((id) => id !== last);
    });
    const withoutFade = (id: string) => ({ ...settingsOf(id), fadeOutEnabled: false });
    return merge(settingsById, Object.fromEntries(unfaded.map((id) => [id, withoutFade(id)])));
  },
);
