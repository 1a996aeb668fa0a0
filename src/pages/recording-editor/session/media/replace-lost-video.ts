import { changeEach } from '../../document/pieces';
import { RECORDING_OPEN_ERROR } from '../session-errors';
import type { Workspace } from '../workspace';
import { toPlaybackUrl } from './media-probes';

/**
 * Replaces a video that was dropped on the window by the editor's own copy, after the original has become unreadable.
 */
export async function replaceLostVideo({ editor, files, replaceUrls }: Workspace, lostUrl: string): Promise<void> {
  try {
    const { videoSources, videoSourcePaths } = await files.readDocumentWithFiles();
    const copyPath = videoSourcePaths[videoSources.indexOf(lostUrl)];
    if (!copyPath) return;
    const copyUrl = await toPlaybackUrl(copyPath);
    const document = editor.getDocument();
    // Does nothing if a save has replaced the URL already, or if the user has opened another project.
    if (!document.videoSources.includes(lostUrl)) return;
    replaceUrls(new Map(), {
      videoSources: changeEach(document.videoSources, (url) => (url === lostUrl ? copyUrl : url)),
      videoSrc: document.videoSrc === lostUrl ? copyUrl : document.videoSrc,
    });
  } catch (error) {
    console.error('The original of a video is gone, and there is no copy:', error);
    if (editor.getDocument().videoSources.includes(lostUrl)) editor.setView({ error: RECORDING_OPEN_ERROR });
  }
}
