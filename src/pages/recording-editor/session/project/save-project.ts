import type { SavedProject } from '#contracts/editing/project-bundle';
import { readBoundedResponseArrayBuffer } from '#export-engine/sources/read-bounded-response';
import { isReadable } from '#page-services/media/is-readable';
import { assetSourceToPath, toLocalFileUrl } from '#page-services/media/local-asset-url';
import { getPageBridge } from '#page-services/page-bridge';
import { listPlayedSources } from '#render-model/timeline/segment-sources';
import type { RecordingProjectState } from '../../document/recording-project';
import { toPlaybackUrl } from '../media/media-probes';
import type { MediaKind } from '../media/media-urls';
import { listOriginals } from '../media/original-files';
import { fetchExisting, isReadableFile } from '../media/side-files';
import type { CheckpointWriter } from '../recovery/checkpoint-writer';
import { MissingMediaError } from '../session-errors';
import type { Workspace } from '../workspace';
import { listNeededVideos } from './needed-videos';
import { planSave, type SavePlan } from './plan-save';

const MAX_IMAGE_BYTES = 64 * 1024 * 1024;

interface ReachableFile {
  kind: MediaKind;
  url: string;
  filePath: string;
}

/**
 * Removes waveforms that are missing from the cache. They can be created again, so a save must not fail without them.
 */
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

/** Returns the videos that the save leaves out, but that Undo or Redo can bring back. */
function listReachableVideos({ editor, history }: Workspace, { videoSourceOps }: SavePlan): string[] {
  const held = new Set(history.getEntries().flatMap((entry) => [...listNeededVideos(entry)]));
  const saved = new Set(videoSourceOps.map(({ src }) => src));
  return editor.getDocument().videoSourcePaths.filter((filePath, index) => held.has(index) && !saved.has(filePath));
}

/** Returns the files of images and clips that the editor shows or can bring back with Undo or Paste. */
function listReachableFiles({ editor, listReachableUrls }: Workspace): ReachableFile[] {
  const { cameraPathByUrl, voiceoverPathByUrl } = editor.getDocument();
  return listReachableUrls().flatMap((url): ReachableFile[] => {
    if (url.startsWith('lumarek-file:')) return [{ kind: 'image', url, filePath: assetSourceToPath(url) }];
    const filePath = cameraPathByUrl[url] ?? voiceoverPathByUrl[url];
    return filePath ? [{ kind: url in cameraPathByUrl ? 'camera' : 'voiceover', url, filePath }] : [];
  });
}

/**
 * Replaces deleted or moved files by those they were copied from. Leaves out missing videos that no segment shows.
 * Throws if other media is missing.
 */
async function findMedia(plan: SavePlan, originalPaths: ReadonlyMap<string, string>): Promise<SavePlan> {
  async function findFile(filePath: string): Promise<string | null> {
    for (const candidate of [filePath, ...listOriginals(originalPaths, filePath)]) {
      if (await isReadableFile(candidate)) return candidate;
    }
    return null;
  }
  const [videos, assets] = await Promise.all([
    Promise.all(plan.videoSourceOps.map(async (operation) => ({ operation, found: await findFile(operation.src) }))),
    Promise.all(
      plan.assets.map(async (asset) => {
        const sourcePath = asset.sourcePath && (await findFile(asset.sourcePath));
        const isLost = asset.sourcePath ? !sourcePath : !(await isReadable(asset.url));
        return { ...asset, sourcePath, isLost };
      }),
    ),
  ]);
  const { videoSegments, videoSourceFilenames } = plan.file;
  const playedVideos = [...listPlayedSources(videoSegments)].map((index) => videoSourceFilenames[index]);
  const lostVideos = videos
    .filter(({ operation, found }) => !found && playedVideos.includes(operation.dest))
    .map(({ operation }) => `the video "${operation.src}"`);
  const lostAssets = assets.filter(({ isLost }) => isLost).map(({ label }) => label);
  if (lostVideos.length > 0) {
    throw new MissingMediaError([...lostVideos, ...lostAssets], 'Put it back to where it was');
  }
  if (lostAssets.length > 0) throw new MissingMediaError(lostAssets, 'Remove or replace what is missing');
  const videoSourceOps = videos.flatMap(({ operation, found }) => (found ? [{ ...operation, src: found }] : []));
  return { ...plan, videoSourceOps, assets };
}

/**
 * Sends images and the cursor track to the main process, one per request, so that the page never holds the data of
 * several.
 */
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

/** Returns the new paths and URLs of all media after a save, which may have deleted the old files. */
async function locateSavedFiles(
  plan: SavePlan,
  saved: SavedProject,
  reachableFiles: ReachableFile[],
  { videoSourcePaths: oldPaths }: RecordingProjectState,
) {
  const pathOf = (name: string) => saved.assetPathsByDest[name]!;
  const places: ReachableFile[] = [
    ...reachableFiles.flatMap((held) => {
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
  // Saved copy of each video, by its old path. Two indexes may have the same video, for example if a project was
  // imported twice.
  const copies = new Map(
    videoSourceFilenames.flatMap((name, index) => {
      const copy = saved.assetPathsByDest[name];
      return copy ? [[oldPaths[index]!, copy]] : [];
    }),
  );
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

/**
 * Finds `blob:` URLs, which are invalid once the page is closed. Text of the user can't match, because its quotation
 * marks are escaped.
 */
const blobUrlField = /"(\w*Url|src)":"blob:/;

function toProjectJson({ file }: SavePlan): string {
  const projectJson = JSON.stringify(file);
  const leftover = blobUrlField.exec(projectJson);
  if (leftover)
    throw new Error(`The media in "${leftover[1]}" would be lost: \`media-urls.ts\` doesn't list that field.`);
  return projectJson;
}

/**
 * Writes the open project to a folder. Unless it is a copy, the editor then uses the files in that folder. Returns
 * false if the user keeps what somebody else has saved there. A failure changes nothing.
 */
export async function saveRecordingProject(
  workspace: Workspace,
  checkpoints: CheckpointWriter,
  { isCopy, ...place }: { isCopy: boolean; projectDir: string; projectId?: string; projectName?: string },
): Promise<boolean> {
  const { editor, files } = workspace;
  const { projectDir } = place;
  // Writes a checkpoint, so that the recovery session holds the temporary files, which the save would otherwise delete.
  // The checkpoint also no longer names assets that the save removes.
  await checkpoints.flush();
  const document = await files.readDocumentWithFiles();
  // The user may have deleted the project's files on purpose. Only "Save As" restores them from their originals.
  const isSavedInPlace = document.projectDir !== null && place.projectId === undefined;
  const originalPaths = isSavedInPlace ? new Map<string, string>() : workspace.originalPaths;
  const plan = await findMedia(planSave({ ...(await dropMissingWaveforms(document)), ...place }), originalPaths);
  const projectJson = toProjectJson(plan);
  await sendAssets(projectDir, plan);
  const reachableFiles = isCopy ? [] : listReachableFiles(workspace);
  const copyOps = plan.assets.flatMap(({ sourcePath, name }) => (sourcePath ? [{ src: sourcePath, dest: name }] : []));
  const saved = await getPageBridge().saveProject({
    projectDir,
    projectJson,
    knownSavedAt: projectDir === document.projectDir ? document.savedAt : null,
    videoSourceOps: plan.videoSourceOps,
    assetFileOps: [...plan.waveformOps, ...copyOps],
    retainedPaths: isCopy
      ? []
      : [...reachableFiles.map(({ filePath }) => filePath), ...listReachableVideos(workspace, plan)],
    isCopy,
  });
  if (!saved) return false;
  if (isCopy) return true;

  await rememberOriginals(workspace, checkpoints, plan, saved);
  const { newUrls, pathByUrl, pieces } = await locateSavedFiles(plan, saved, reachableFiles, document);
  // Reads the document again. Edits made during the save stay in it and count as unsaved.
  const current = editor.getDocument();
  const hasSameSources = pieces.videoSources.every((url, index) => url === current.videoSources[index]);
  workspace.keptCopies.rememberProject({ ...document, ...place });
  workspace.replaceUrls(newUrls, {
    ...pieces,
    // Keeps the same arrays, so that the preview doesn't load its videos again after a save into the same folder.
    ...(hasSameSources && { videoSources: current.videoSources, videoSourcePaths: current.videoSourcePaths }),
    // Keeps waveforms that were created during the save, or whose clip only Undo can bring back. They needn't be
    // requested again.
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
