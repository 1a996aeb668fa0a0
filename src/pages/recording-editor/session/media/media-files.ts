import { streamMediaBlobToDisk } from '#page-services/media/stream-media-to-disk';
import { getPageBridge, hasPageBridge } from '#page-services/page-bridge';
import { changeEach, merge } from '../../document/pieces';
import type { ById, RecordingProjectState } from '../../document/recording-project';
import type { Editor } from '../../editor/editor';
import { listMediaUrls } from './media-urls';
import { fetchExisting } from './side-files';

const USUAL_TYPES = { screen: 'video/mp4', camera: 'video/mp4', voiceover: 'audio/webm' };

async function streamToDisk(url: string, kind: keyof typeof USUAL_TYPES): Promise<string> {
  const media = await (await fetchExisting(url, `The ${kind} recording`)).blob();
  return (await streamMediaBlobToDisk(media, { kind, mimeType: media.type || USUAL_TYPES[kind] })).filePath;
}

/**
 * Writes videos and voiceovers that exist only in the page's memory to files, which checkpoints and saves can refer to.
 */
export function createMediaFiles(editor: Editor) {
  const filesByUrl = new Map<string, Promise<string>>();

  function remember(url: string, file: Promise<string>): Promise<string> {
    filesByUrl.set(url, file);
    // Forgets a file that couldn't be written, so that the next call tries again.
    file.catch(() => filesByUrl.delete(url));
    return file;
  }

  const fileOf = (url: string, kind: keyof typeof USUAL_TYPES) =>
    filesByUrl.get(url) ?? remember(url, streamToDisk(url, kind));

  async function findMissingFiles(
    document: RecordingProjectState,
    kind: 'camera' | 'voiceover',
  ): Promise<ById<string>> {
    const found: Record<string, string> = {};
    for (const url of listMediaUrls(document, kind)) {
      if (!document[`${kind}PathByUrl`][url]) found[url] = await fileOf(url, kind);
    }
    return found;
  }

  return {
    /**
     * Creates a file for a video that the user has picked. The main process copies the original if it can. Otherwise
     * the page sends the data.
     */
    adoptVideo(url: string, file: File): void {
      if (!hasPageBridge()) return;
      const bridge = getPageBridge();
      const filePath = bridge.getPathForFile(file);
      const stream = () => streamToDisk(url, 'screen');
      remember(url, filePath ? bridge.importVideoFile(filePath).catch(stream) : stream());
    },

    /**
     * Returns the document as it was at the call, after writing files for all its media. Also adds the paths to the
     * current document.
     */
    async readDocumentWithFiles(): Promise<RecordingProjectState> {
      const document = editor.getDocument();
      const sourcePaths = new Map<string, string>();
      for (const [index, url] of document.videoSources.entries()) {
        if (!document.videoSourcePaths[index]) sourcePaths.set(url, await fileOf(url, 'screen'));
      }
      const cameraPaths = await findMissingFiles(document, 'camera');
      const voiceoverPaths = await findMissingFiles(document, 'voiceover');
      const addFiles = (target: RecordingProjectState) => {
        const urls = target.videoSources.values();
        return merge(target, {
          videoSourcePaths: changeEach(target.videoSourcePaths, (path) => sourcePaths.get(urls.next().value!) ?? path),
          cameraPathByUrl: merge(target.cameraPathByUrl, cameraPaths),
          voiceoverPathByUrl: merge(target.voiceoverPathByUrl, voiceoverPaths),
        });
      };
      editor.edit(addFiles, { history: 'none' });
      return addFiles(document);
    },
  };
}
