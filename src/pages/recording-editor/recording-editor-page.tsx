import './recording-editor-page.css';
import { useEffect, useState } from 'react';
import type { RecordingEditorLaunchPayload, RecordingLaunchData } from '#contracts/editing/editor-launch';
import { initializeShareTokenRefreshBridge } from '#page-services/account/share-token-refresh';
import { toLocalAssetUrl, toPlaybackMediaUrl } from '#page-services/media/local-asset-url';
import { getPageBridge } from '#page-services/page-bridge';
import { EditorShell } from '#ui-kit/layout/editor-shell.tsx';
import { EmptyPage } from '#ui-kit/layout/empty-page.tsx';
import { FactsList } from '#ui-kit/layout/facts-list.tsx';
import { showPage } from '#ui-kit/layout/show-page.tsx';

const showEditorWindow = () => void getPageBridge().showEditorWindow();

/** Plays the parts of a recording one after another. The window comes up with the first picture in place. */
function Recording({ filePaths }: { filePaths: string[] }) {
  const [urls, setUrls] = useState<string[]>([]);
  const [part, setPart] = useState(0);

  useEffect(() => {
    void Promise.all(filePaths.map((filePath) => toPlaybackMediaUrl(toLocalAssetUrl(filePath)))).then(setUrls);
  }, [filePaths]);

  return (
    // biome-ignore lint/a11y/useMediaCaption: nobody has written captions for a fresh recording.
    <video
      className="recording"
      src={urls[part]}
      controls
      autoPlay={part > 0}
      preload="auto"
      onLoadedData={showEditorWindow}
      onError={showEditorWindow}
      onEnded={() => setPart((part + 1) % urls.length)}
    />
  );
}

function describeRecording(data: RecordingLaunchData) {
  const { videoFilePath, videoFilePaths = [videoFilePath], displayDimensions } = data;
  return {
    Video: videoFilePaths.join('\n'),
    Cursor: data.cursorDataPath,
    Strokes: data.annotationDataPath,
    Camera: data.cameraFilePath,
    Microphone: data.hasMicAudio && 'Recorded',
    Resolution: data.recordingResolution,
    'Size on the screen': displayDimensions && `${displayDimensions.width} × ${displayDimensions.height} points`,
  };
}

function RecordingEditorPage() {
  const [payload, setPayload] = useState<RecordingEditorLaunchPayload | null>(null);

  useEffect(() => {
    const bridge = getPageBridge();
    void bridge
      .consumePendingEditorData()
      .then((text) => {
        const data: RecordingEditorLaunchPayload | null = text ? JSON.parse(text) : null;
        setPayload(data);
        if (!data || 'projectDir' in data) showEditorWindow();
      })
      .catch(showEditorWindow);
    return bridge.onEditorCloseRequest(() => true);
  }, []);

  if (!payload) return <EmptyPage title="Recording Editor" />;
  if ('projectDir' in payload) return <EmptyPage title={payload.projectDir.split('/').at(-1)!} />;
  const { videoFilePath, videoFilePaths = [videoFilePath] } = payload;
  return (
    <EditorShell
      canvas={<Recording filePaths={videoFilePaths} />}
      rightSidebar={<FactsList facts={describeRecording(payload)} />}
    />
  );
}

initializeShareTokenRefreshBridge();
showPage(<RecordingEditorPage />);
