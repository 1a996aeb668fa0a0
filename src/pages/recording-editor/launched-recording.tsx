import './launched-recording.css';
import { useEffect, useState } from 'react';
import type { RecordingEditorLaunchPayload } from '#contracts/editing/editor-launch';
import { toLocalAssetUrl, toPlaybackMediaUrl } from '#page-services/media/local-asset-url';
import { getPageBridge } from '#page-services/page-bridge';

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

export function LaunchedRecording() {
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

  if (!payload || 'projectDir' in payload) return null;
  const { videoFilePath, videoFilePaths = [videoFilePath] } = payload;
  return <Recording filePaths={videoFilePaths} />;
}
