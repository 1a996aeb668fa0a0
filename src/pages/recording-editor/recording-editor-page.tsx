import { useEffect, useState } from 'react';
import type { RecordingEditorLaunchPayload } from '#contracts/editor-launch';
import { getPageBridge } from '#page-services/page-bridge';
import { EmptyPage } from '#ui-kit/empty-page';
import { showPage } from '#ui-kit/show-page';

const pathOf = (payload: RecordingEditorLaunchPayload) =>
  'projectDir' in payload ? payload.projectDir : payload.videoFilePath;

function RecordingEditorPage() {
  const [openedPath, setOpenedPath] = useState<string>();

  useEffect(() => {
    const bridge = getPageBridge();
    bridge.consumePendingEditorData().then((payload) => payload && setOpenedPath(pathOf(JSON.parse(payload))));
    return bridge.onEditorCloseRequest(() => true);
  }, []);

  return (
    <EmptyPage title={openedPath?.split('/').at(-1) ?? 'Recording editor'}>
      <p>{openedPath}</p>
    </EmptyPage>
  );
}

showPage(<RecordingEditorPage />);
