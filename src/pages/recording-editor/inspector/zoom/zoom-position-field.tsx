/*
 * Lets the user place a manual zoom, either on a grid point or freely in a frame of the recording.
 * The footage around the middle of the zoom supplies the frame to show, the video's size and the
 * padding, from which the grid is computed. Both ways end in `aim`, which sends the position mode
 * and the centre together.
 */
import type { Point } from '#contracts/base/geometry';
import { getOwn } from '#contracts/base/get-own';
import type { Patch } from '#contracts/base/patch';
import type { ZoomPoint, ZoomPositionMode } from '#contracts/project/zoom-point';
import { getSegmentSourceIndex, getSegmentSourceStartTime } from '#render-model/timeline/segment-sources';
import { getSegmentSourceTimelineRange } from '#render-model/timeline/timeline-time';
import { Switcher } from '#ui-kit/buttons/segmented-control.tsx';
import { FieldGroup } from '#ui-kit/fields/field-group.tsx';
import { listOptions } from '#ui-kit/fields/list-options.ts';
import { Tooltip } from '#ui-kit/menus/tooltip.tsx';
import { getCanvasDimensions, getDrawnPaddings } from '../../document/derived';
import { getFrameDimensions } from '../../document/overlay-frames';
import type { RecordingProjectState } from '../../document/recording-project';
import type { Editor } from '../../editor/editor';
import styles from './zoom.module.css';
import { ZoomFramePicker } from './zoom-frame-picker';
import { findNearestGridPoint, listGridPoints } from './zoom-grid';

/** In stored projects, "precise" means the grid. */
const POSITION_MODES = listOptions<ZoomPositionMode>({ 'video-based': 'Precise', precise: 'Grid' });

const UNKNOWN_SIZE = { width: 1920, height: 1080 };

/** Returns the footage in the middle of a zoom, or the footage behind it if the middle was cut out. */
function findFootage({ videoSegments }: RecordingProjectState, zoom: ZoomPoint) {
  const middle = (zoom.startTime + zoom.endTime) / 2;
  // Footage that ends at or before the middle is dropped, and the earliest of the rest is taken.
  // For a zoom from 4 to 8 the middle is 6: with segments 0 to 5 and 7 to 10, the second is
  // chosen.
  const [next] = videoSegments
    .map((segment) => ({ segment, ...getSegmentSourceTimelineRange(segment) }))
    .filter(({ endTime }) => endTime > middle)
    .sort((a, b) => a.startTime - b.startTime);
  // Undefined if no footage ends after the middle. A segment that begins at 5 is entered 1 second
  // in for a middle of 6, while one that begins at 7 is shown from its start, because the negative
  // offset becomes 0.
  return (
    next && {
      segment: next.segment,
      time: getSegmentSourceStartTime(next.segment) + Math.max(0, middle - next.startTime),
    }
  );
}

interface ZoomPositionFieldProps {
  document: RecordingProjectState;
  zoom: ZoomPoint;
  onChange: (patch: Patch<ZoomPoint>) => void;
  onBeginDrag: Editor['beginDrag'];
}

export function ZoomPositionField({ document, zoom, onChange, onBeginDrag }: ZoomPositionFieldProps) {
  // A zoom without a stored mode counts as a grid zoom.
  const mode = zoom.zoomPositionMode ?? 'precise';
  const center = { x: zoom.centerX, y: zoom.centerY };
  const footage = findFootage(document, zoom);
  // Without footage the size is looked up for time 0, and the fallback applies if that gives none.
  const video = getFrameDimensions(document, footage?.segment.startTime ?? 0) ?? UNKNOWN_SIZE;
  const { settings, segmentPaddingById } = getDrawnPaddings(document);
  // A padding of the segment's own goes before the one of the whole recording. Because of `??`, an
  // own padding of 0 counts too, and it makes the grid leave out its outer points.
  const padding = (footage && getOwn(segmentPaddingById, footage.segment.id)) ?? settings.video.padding;
  const frame = { ...settings.video, padding };
  const points = listGridPoints({ canvas: getCanvasDimensions(document), video, frame, zoomLevel: zoom.zoomLevel });
  // One of the objects in `points`, which is why the buttons can compare by identity. It is marked
  // even if the centre lies between points, and the stored centre stays put until the user picks
  // something.
  const nearest = findNearestGridPoint(points, center);
  // Mode and centre go in one patch. Switching to the grid moves the centre to the nearest point,
  // while switching to the frame keeps it where it is.
  const aim = (zoomPositionMode: ZoomPositionMode, { x, y }: Point) =>
    onChange({ zoomPositionMode, centerX: x, centerY: y });

  return (
    <FieldGroup label="Zoom Position">
      <Switcher
        options={POSITION_MODES}
        value={mode}
        onChange={(chosen) => aim(chosen, chosen === 'precise' ? nearest : center)}
      />
      {mode === 'precise' ? (
        <div className={styles.grid}>
          {points.map((point, index) => (
            <Tooltip key={`${point.row} ${point.column}`} text={`Point ${index + 1}`}>
              <button
                type="button"
                className={styles.point}
                style={{ gridRow: point.row + 1, gridColumn: point.column + 1 }}
                aria-label={`Point ${index + 1}`}
                aria-pressed={point === nearest}
                onClick={() => aim('precise', point)}
              />
            </Tooltip>
          ))}
        </div>
      ) : (
        <ZoomFramePicker
          videoSrc={
            footage && document.videoSources[getSegmentSourceIndex(footage.segment, document.videoSources.length)]
          }
          frameTime={footage?.time ?? 0}
          cropRegion={document.cropRegion}
          videoSize={video}
          center={center}
          onChange={(picked) => aim('video-based', picked)}
          onBeginDrag={onBeginDrag}
        />
      )}
    </FieldGroup>
  );
}
