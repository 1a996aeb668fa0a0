import { pickPieces, WORK_PIECES } from '../../document/document-pieces';
import type { RecordingProjectState } from '../../document/recording-project';
import { listMediaUrls, mapMediaUrls } from '../media/media-urls';
import { type createSessionBench, video } from './session-bench';

const cursorTrack = { positions: [0, 9900].map((timestamp) => ({ x: 0.5, y: 0.5, timestamp })), sliceMarkers: [4] };

export const SAMPLE_FILES = {
  '/tmp/screen.mp4': video(10),
  '/tmp/camera.mp4': video(9),
  '/tmp/cursor.json': JSON.stringify(cursorTrack),
};

/** A recording of ten seconds with a pause after four, a camera and a microphone. */
export const SAMPLE_LAUNCH = {
  videoFilePath: '/tmp/screen.mp4',
  cameraFilePath: '/tmp/camera.mp4',
  cursorDataPath: '/tmp/cursor.json',
  annotationDataPath: null,
  hasMicAudio: true,
};

const picture = (text: string) => `data:image/png;base64,${btoa(text)}`;
const inPage = (text: string) => URL.createObjectURL(new Blob([text]));

/** Returns parts of a project with all kinds of media, which at first exist only in the page's memory. */
export const createSampleWork = ({
  settings,
  cameraSegments,
}: RecordingProjectState): Partial<RecordingProjectState> => ({
  projectName: 'Walk',
  settings: {
    ...settings,
    background: { ...settings.background, wallpaperUploadUrl: picture('sky'), wallpaperUploadSource: 'custom' },
  },
  imageOverlays: [{ id: 'logo', src: inPage('logo'), startTime: 1, endTime: 2, x: 0, y: 0, width: 0.1, height: 0.1 }],
  fillerBlocks: [
    {
      id: 'card',
      sequenceIndex: 0,
      sequenceOrder: 0,
      duration: 5,
      backgroundUploadUrl: picture('paper'),
      layers: [
        {
          id: 'layer',
          type: 'image',
          src: picture('seal'),
          width: 0.1,
          height: 0.1,
          verticalAlignment: 'middle',
          horizontalAlignment: 'center',
        },
      ],
    },
  ],
  voiceoverSegments: [{ id: 'voice', audioUrl: inPage('voice'), startTime: 6, endTime: 7 }],
  cameraSegments: cameraSegments.map((segment, index) =>
    index === 1 ? { ...segment, videoUrl: inPage('face') } : segment,
  ),
  transcriptData: { language: 'en', duration: 10, segments: [] },
});

/** Returns the user's work in a document, with the content of each file in place of its URL. */
export async function readWork({ readText }: ReturnType<typeof createSessionBench>, document: RecordingProjectState) {
  const work = pickPieces(document, WORK_PIECES);
  const contents = new Map<string, string>();
  for (const url of listMediaUrls(work)) contents.set(url, await readText(url));
  const videos = await Promise.all(document.videoSources.map(readText));
  return { ...mapMediaUrls(work, ({ url }) => contents.get(url)!), videos };
}
