import { revokeManagedObjectUrls } from '#page-services/media/managed-object-urls';
import { createStore } from '#page-services/store';
import type { PictureHolder } from '#shared/background/picture-holder.ts';
import { getActions } from '../actions/editor-actions';
import { type EditorHistorySnapshot, pickPieces } from '../document/document-pieces';
import { keepConsistent } from '../document/keep-consistent';
import { createRecordingProject, type RecordingProjectState } from '../document/recording-project';
import type { Editor } from '../editor/editor';
import { type Clipboards, type EditorViewState, EMPTY_CLIPBOARDS } from '../editor/view-state';
import { isPreparingExport, untilExportsArePrepared } from '../output/start/preparations';
import { createEditHistory } from './history/edit-history';
import { createKeptCopies } from './kept-copies';
import { createMediaFiles } from './media/media-files';
import { listMediaUrls, mapMediaUrls } from './media/media-urls';
import { watchState } from './media/watch-state';

/** State of the notices and dialogs that the session shows above the editor. */
export interface SessionOverlays {
  /** Answers the open question about unsaved work. Null if no question is open. */
  answerDiscard: ((isDiscarded: boolean) => void) | null;
  /** True if the recording exists only in this editor, and would be deleted with the unsaved work. */
  deletesRecording: boolean;
  recoveryNotice: string | null;
  proxyProgress: { phase: string; progress: number } | null;
}

export type Workspace = ReturnType<typeof createWorkspace>;

const CLIPBOARDS = Object.keys(EMPTY_CLIPBOARDS) as (keyof Clipboards)[];
const getClipboards = (view: EditorViewState): Clipboards => pickPieces(view, CLIPBOARDS);

/** Creates the state of the open project: its undo history, its files, and the copies that contain its work. */
export function createWorkspace(editor: Editor) {
  const history = createEditHistory(editor, releaseUnusedRecordings);
  const keptCopies = createKeptCopies(editor, history.isRestoring);
  const overlays = createStore<SessionOverlays>({
    answerDiscard: null,
    deletesRecording: false,
    recoveryNotice: null,
    proxyProgress: null,
  });
  /** Answer to the open question about unsaved work. */
  let question: Promise<boolean> | null = null;

  /** Components that remember images which the document no longer shows. */
  const pictureHolders = new Set<PictureHolder>();

  /** Returns all media URLs that the editor shows or can bring back with Undo, Redo, Paste or a panel. */
  function listReachableUrls(): string[] {
    const document = editor.getDocument();
    const holders = [document, history.getEntries(), getClipboards(editor.getView())];
    const remembered = [...pictureHolders].flatMap((holder) => holder.listUrls());
    return [...document.videoSources, ...listMediaUrls(holders), ...remembered];
  }

  function releaseUnreachableUrls(urls: Iterable<string>): void {
    const reachable = new Set(listReachableUrls());
    const unreachable = [...urls].filter((url) => !reachable.has(url));
    const revoke = () => revokeManagedObjectUrls(unreachable);
    // Waits for an export that is being prepared, because it may still have to read these URLs.
    if (isPreparingExport()) void untilExportsArePrepared().then(revoke);
    else revoke();
    for (const url of unreachable) recordingUrls.delete(url);
  }

  /** URLs of voiceovers and their camera videos that exist only in the page's memory. */
  const recordingUrls = new Set<string>();
  const listClipUrls = ({ voiceoverSegments, cameraSegments }: EditorHistorySnapshot) => [
    ...voiceoverSegments.map(({ audioUrl }) => audioUrl),
    ...cameraSegments.map(({ videoUrl }) => videoUrl),
  ];

  /** Releases voiceover recordings that no undo step uses any more. */
  function releaseUnusedRecordings(): void {
    for (const url of listClipUrls(editor.getDocument())) if (url.startsWith('blob:')) recordingUrls.add(url);
    if (recordingUrls.size === 0) return;
    const onTracks = new Set([editor.getDocument(), ...history.getEntries()].flatMap(listClipUrls));
    const unused = [...recordingUrls].filter((url) => !onTracks.has(url));
    if (unused.length > 0) releaseUnreachableUrls(unused);
  }
  watchState(editor, ({ view }) => [view.copiedTimelineItem], releaseUnusedRecordings);

  function hasUnsavedWork(): boolean {
    const document = editor.getDocument();
    if (document.videoSrc === null) return false;
    return editor.getView().voiceover.phase !== 'idle' || !keptCopies.include(document);
  }

  /**
   * Applies a change to all undo steps and saved copies, so that it counts neither as an undo step nor as unsaved work.
   */
  function rewriteStates(rewrite: <State extends EditorHistorySnapshot>(state: State) => State): void {
    keptCopies.rewrite(rewrite);
    history.rewriteEntries(rewrite);
  }

  return {
    editor,
    history,
    rewriteStates,
    overlays,
    pictureHolders,
    files: createMediaFiles(editor),
    /** Maps each file that a save has copied into a project folder to the file that it was copied from. */
    originalPaths: new Map<string, string>(),
    listReachableUrls,
    keptCopies,

    /** Replaces the open recording or project. `prepare` may edit the new document before its undo history begins. */
    replaceDocument(document: RecordingProjectState, prepare?: () => void): void {
      const before = editor.getDocument();
      const reachableBefore = listReachableUrls();
      const { loadGeneration, backgroundStateRevision } = editor.getView();
      keptCopies.forgetAll();
      // Ends a running drag. Cancelling it later would put parts of the old project into the new one.
      editor.finishDrag();
      editor.store.reset();
      editor.selection.resetAllSelections();
      editor.setView({
        loadGeneration: loadGeneration + 1,
        backgroundStateRevision: backgroundStateRevision + 1,
        savedBackground: document.projectDir === null ? null : document.settings.background,
        proxyUrls: [],
        isCropMode: false,
        cropTarget: 'screenshot',
        hoverPreview: null,
        allowedTrimRange: null,
        sidebarMode: 'timeline',
        captionSettingsOpen: false,
      });
      editor.restoreDocument({
        ...keepConsistent(createRecordingProject(), document),
        // Keeps the paths of the old project's cameras, because the user may paste one of its clips into the new
        // project.
        cameraPathByUrl: { ...before.cameraPathByUrl, ...document.cameraPathByUrl },
        voiceoverPathByUrl: { ...before.voiceoverPathByUrl, ...document.voiceoverPathByUrl },
      });
      prepare?.();
      // Moves to the start of the finished video, which may be a title card.
      getActions(editor).transport.jumpToStart();
      history.restart();
      releaseUnreachableUrls(reachableBefore);
    },

    /**
     * Replaces the URLs of media that has moved, in the document, its undo history, the clipboards and the panels. Adds
     * no undo step.
     */
    replaceUrls(newUrls: ReadonlyMap<string, string>, patch: Partial<RecordingProjectState>): void {
      const getNewUrl = (url: string) => newUrls.get(url) ?? url;
      const replace = <Holder extends object>(holder: Holder) => mapMediaUrls(holder, ({ url }) => getNewUrl(url));
      const reachableBefore = listReachableUrls();
      rewriteStates(replace);
      editor.setView(replace(getClipboards(editor.getView())));
      for (const holder of pictureHolders) holder.replaceUrls(getNewUrl);
      editor.restoreDocument({ ...replace(editor.getDocument()), ...patch });
      releaseUnreachableUrls(reachableBefore);
    },

    /** Asks the user about unsaved work if there is any. Resolves to true if the open work may be discarded. */
    confirmDiscard(): Promise<boolean> {
      overlays.getState().answerDiscard?.(false);
      editor.finishPendingWork();
      if (!editor.getView().preferences.askBeforeClosingUnsavedRecordings || !hasUnsavedWork()) {
        return Promise.resolve(true);
      }
      const asked = new Promise<boolean>((resolve) => {
        const answerDiscard = (isDiscarded: boolean) => {
          question = null;
          overlays.update({ answerDiscard: null });
          resolve(isDiscarded);
        };
        const deletesRecording = editor.getDocument().projectDir === null && keptCopies.getImportedPath() === null;
        overlays.update({ answerDiscard, deletesRecording });
      });
      question = asked;
      return asked;
    },

    /**
     * Waits for the answer to an open question about unsaved work. Resolves to true if the user discards the work, and
     * to false if no question is open.
     */
    isWorkDiscarded: async (): Promise<boolean> => (await question) ?? false,
  };
}
