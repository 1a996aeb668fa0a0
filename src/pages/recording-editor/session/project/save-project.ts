import type { SavedProject } from '#contracts/editing/project-bundle';
import { readBoundedResponseArrayBuffer } from '#export-engine/sources/read-bounded-response';
import { isReadable } from '#page-services/media/is-readable';
import { assetSourceToPath, toLocalFileUrl } from '#page-services/media/local-asset-url';
import { getPageBridge } from '#page-services/page-bridge';
import { listPlayedSources } from '#render-model/timeline/segment-sources';
import type { RecordingProjectState } from '../../document/recording-project';
import { toPlaybackUrl } from '../media/media-probes';
import type { MediaKind } from '../media/media-urls';
import { fetchExisting, isReadableFile } from '../media/side-files';
import type { CheckpointWriter } from '../recovery/checkpoint-writer';
import { MissingMediaError } from '../session-errors';
import type { Workspace } from '../workspace';
import { listNeededVideos } from './needed-videos';
import { planSave, type SavePlan } from './plan-save';

const MAX_IMAGE_BYTES = 64 * 1024 * 1024;

interface HeldFile {
  kind: MediaKind;
  url: string;
  filePath: string;
}

/** The cache may have dropped a waveform. It can be made again, so it must not fail a save. */
async function dropMissingWaveforms(document: RecordingProjectState): Promise<RecordingProjectState> {
  const paths = [...document.audioWaveformPaths, ...Object.values(document.voiceoverWaveformPathBySource)];
  const present = new Set(await Promise.all(paths.map(async (path) => path && (await isReadableFile(path)) && path)));
  return {
    ...document,
    audioWaveformPaths: document.audioWaveformPaths.map((path) => (present.has(path) ? path : null)),
    voiceoverWaveformPathBySource: Object.fromEntries(
      Object.entries(document.voiceoverWaveformPathBySource).filter(([, path]) => present.has(path)),
    ),
  };
}

/** The videos that the plan leaves out, and that Undo or Redo can bring back. */
function listHeldVideos({ editor, history }: Workspace, { videoSourceOps }: SavePlan): string[] {
  const held = new Set(history.getEntries().flatMap((entry) => [...listNeededVideos(entry)]));
  const saved = new Set(videoSourceOps.map(({ src }) => src));
  return editor.getDocument().videoSourcePaths.filter((filePath, index) => held.has(index) && !saved.has(filePath));
}

/** The pictures and clips that the editor can still show, also after an Undo or a Paste. */
function listHeldFiles({ editor, listHeldUrls }: Workspace): HeldFile[] {
  const { cameraPathByUrl, voiceoverPathByUrl } = editor.getDocument();
  return listHeldUrls().flatMap((url): HeldFile[] => {
    if (url.startsWith('lumarek-file:')) return [{ kind: 'image', url, filePath: assetSourceToPath(url) }];
    const filePath = cameraPathByUrl[url] ?? voiceoverPathByUrl[url];
    return filePath ? [{ kind: url in cameraPathByUrl ? 'camera' : 'voiceover', url, filePath }] : [];
  });
}

/**
 * Somebody may have deleted or moved a file since it was opened. Gives the plan without the videos that are gone and
 * that no segment shows, as after the Undo of an import.
 */
async function checkMedia(plan: SavePlan): Promise<SavePlan> {
  const findMissing = async <Media>(media: readonly Media[], getUrl: (item: Media) => string) => {
    const areThere = await Promise.all(media.map((item) => isReadable(getUrl(item))));
    return media.filter((_, index) => !areThere[index]);
  };
  const [lostVideos, lostAssets] = await Promise.all([
    findMissing(plan.videoSourceOps, ({ src }) => toLocalFileUrl(src)),
    findMissing(plan.assets, ({ url, sourcePath }) => (sourcePath ? toLocalFileUrl(sourcePath) : url)),
  ]);
  const { videoSegments, videoSourceFilenames } = plan.file;
  const playedVideos = [...listPlayedSources(videoSegments)].map((index) => videoSourceFilenames[index]);
  const videos = lostVideos.filter(({ dest }) => playedVideos.includes(dest)).map(({ src }) => `the video "${src}"`);
  const others = lostAssets.map(({ label }) => label);
  if (videos.length > 0) throw new MissingMediaError([...videos, ...others], 'Put it back to where it was');
  if (others.length > 0) throw new MissingMediaError(others, 'Remove or replace what is missing');
  return { ...plan, videoSourceOps: plan.videoSourceOps.filter((operation) => !lostVideos.includes(operation)) };
}

/** One request for each asset, so that the page never holds more than one of them as bytes. */
async function sendAssets(projectDir: string, { file, cursorData, assets }: SavePlan) {
  const send = (filename: string, data: ArrayBuffer) =>
    getPageBridge().saveProjectAsset({ projectDir, filename, data });
  for (const { url, name, sourcePath, label } of assets) {
    if (sourcePath) continue;
    const response = await fetchExisting(url, label);
    await send(name, await readBoundedResponseArrayBuffer(response, { maxBytes: MAX_IMAGE_BYTES, label }));
  }
  if (file.cursorDataFilename)
    await send(file.cursorDataFilename, await new Blob([JSON.stringify(cursorData)]).arrayBuffer());
}

/** Where everything lies after a save, which may have deleted the files that it lay in before. */
async function locateSavedFiles(
  plan: SavePlan,
  saved: SavedProject,
  heldFiles: HeldFile[],
  { videoSourcePaths: oldPaths }: RecordingProjectState,
) {
  const pathOf = (name: string) => saved.assetPathsByDest[name]!;
  const places: HeldFile[] = [
    ...heldFiles.flatMap((held) => {
      const filePath = saved.movedPaths[held.filePath];
      return filePath ? [{ ...held, filePath }] : [];
    }),
    ...plan.assets.map(({ kind, url, name }) => ({ kind, url, filePath: pathOf(name) })),
  ];
  const newUrls = new Map<string, string>();
  const pathByUrl = { camera: {} as Record<string, string>, voiceover: {} as Record<string, string> };
  for (const { kind, url, filePath } of places) {
    const newUrl = kind === 'image' ? toLocalFileUrl(filePath) : await toPlaybackUrl(filePath);
    newUrls.set(url, newUrl);
    if (kind !== 'image') pathByUrl[kind][newUrl] = filePath;
  }
  const { videoSourceFilenames, audioWaveformFilenames, voiceoverFilenames, voiceoverWaveformFilenames } = plan.file;
  // One that was left out may be the same file as another, as after a second import of a project.
  const copies = new Map(plan.videoSourceOps.map(({ src, dest }) => [src, pathOf(dest)]));
  const videoSourcePaths = videoSourceFilenames.map((name, index) => {
    const oldPath = oldPaths[index]!;
    return saved.assetPathsByDest[name] ?? copies.get(oldPath) ?? saved.movedPaths[oldPath] ?? oldPath;
  });
  const videoSources = await Promise.all(videoSourcePaths.map(toPlaybackUrl));
  const pieces = {
    videoSourcePaths,
    videoSources,
    videoSrc: videoSources[0]!,
    audioWaveformPaths: audioWaveformFilenames.map((name) => name && pathOf(name)),
    voiceoverWaveformPathBySource: Object.fromEntries(
      voiceoverWaveformFilenames.flatMap((name, index) =>
        name ? [[pathOf(voiceoverFilenames[index]!), pathOf(name)]] : [],
      ),
    ),
  };
  return { newUrls, pathByUrl, pieces };
}

async function rememberOriginals(
  workspace: Workspace,
  checkpoints: CheckpointWriter,
  plan: SavePlan,
  saved: SavedProject,
) {
  const copies: [name: string, originalPath: string | null][] = plan.videoSourceOps.map(({ src, dest }) => [dest, src]);
  for (const { name, url, sourcePath } of plan.assets) {
    const imagePath = url.startsWith('lumarek-file:') ? assetSourceToPath(url) : null;
    copies.push([name, sourcePath ?? imagePath ?? (await checkpoints.takeImageFile(url))]);
  }
  for (const [name, originalPath] of copies) {
    const savedPath = saved.assetPathsByDest[name]!;
    if (originalPath && originalPath !== savedPath) workspace.originalPaths.set(savedPath, originalPath);
  }
  for (const [oldPath, movedPath] of Object.entries(saved.movedPaths)) workspace.originalPaths.set(oldPath, movedPath);
}

/** Means nothing once the page is gone. Within a text of the project, the quotation marks would be escaped. */
const pageAddress = /"(\w*Url|src)":"blob:/;

function toProjectJson({ file }: SavePlan): string {
  const projectJson = JSON.stringify(file);
  const left = pageAddress.exec(projectJson);
  if (left) throw new Error(`The media in "${left[1]}" would be lost: \`media-urls.ts\` doesn't list that field.`);
  return projectJson;
}

/**
 * Writes the open project into a bundle, and goes on with the files in there, or with those that it has if that is a
 * copy. A failure changes nothing. False when the user keeps what somebody else has saved there.
 */
export async function saveRecordingProject(
  workspace: Workspace,
  checkpoints: CheckpointWriter,
  { isCopy, ...place }: { isCopy: boolean; projectDir: string; projectId?: string; projectName?: string },
): Promise<boolean> {
  const { editor, files } = workspace;
  const { projectDir } = place;
  // After this, the recovery session holds the temporary files, which the save would otherwise delete, and no longer
  // names assets that the save removes.
  await checkpoints.flush();
  const document = await files.readDocumentWithFiles();
  const plan = await checkMedia(planSave({ ...(await dropMissingWaveforms(document)), ...place }));
  const projectJson = toProjectJson(plan);
  await sendAssets(projectDir, plan);
  const heldFiles = isCopy ? [] : listHeldFiles(workspace);
  const copyOps = plan.assets.flatMap(({ sourcePath, name }) => (sourcePath ? [{ src: sourcePath, dest: name }] : []));
  const saved = await getPageBridge().saveProject({
    projectDir,
    projectJson,
    knownSavedAt: projectDir === document.projectDir ? document.savedAt : null,
    videoSourceOps: plan.videoSourceOps,
    assetFileOps: [...plan.waveformOps, ...copyOps],
    retainedPaths: isCopy ? [] : [...heldFiles.map(({ filePath }) => filePath), ...listHeldVideos(workspace, plan)],
    isCopy,
  });
  if (!saved) return false;
  if (isCopy) return true;

  await rememberOriginals(workspace, checkpoints, plan, saved);
  const { newUrls, pathByUrl, pieces } = await locateSavedFiles(plan, saved, heldFiles, document);
  // Edits that were made meanwhile stay, and count as unsaved.
  const current = editor.getDocument();
  const hasSameSources = pieces.videoSources.every((url, index) => url === current.videoSources[index]);
  workspace.keptCopies.noteStored({ ...document, ...place });
  workspace.replaceUrls(newUrls, {
    ...pieces,
    // A save into the same bundle must not make the preview load its videos again.
    ...(hasSameSources && { videoSources: current.videoSources, videoSourcePaths: current.videoSourcePaths }),
    // A waveform that was made meanwhile, or whose clip only Undo holds, is not asked for a second time.
    audioWaveformPaths: pieces.audioWaveformPaths.map(
      (path, index) => path ?? current.audioWaveformPaths[index] ?? null,
    ),
    voiceoverWaveformPathBySource: {
      ...current.voiceoverWaveformPathBySource,
      ...pieces.voiceoverWaveformPathBySource,
    },
    cameraPathByUrl: { ...current.cameraPathByUrl, ...pathByUrl.camera },
    voiceoverPathByUrl: { ...current.voiceoverPathByUrl, ...pathByUrl.voiceover },
    ...place,
    savedAt: plan.file.savedAt,
  });
  await checkpoints.flush();
  return true;
}
