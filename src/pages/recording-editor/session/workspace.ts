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
import { followPieces } from './media/follow-pieces';
import { createMediaFiles } from './media/media-files';
import { listMediaUrls, mapMediaUrls } from './media/media-urls';

/** What the session shows on top of the editor. */
export interface SessionOverlays {
  /** Answers the open question about unsaved work: true discards it. */
  answerDiscard: ((isDiscarded: boolean) => void) | null;
  /** The recording is nowhere but in this editor, and would be deleted, too. */
  isRecordingAtStake: boolean;
  recoveryNotice: string | null;
  proxyProgress: { phase: string; progress: number } | null;
}

export type Workspace = ReturnType<typeof createWorkspace>;

const CLIPBOARDS = Object.keys(EMPTY_CLIPBOARDS) as (keyof Clipboards)[];
const getClipboards = (view: EditorViewState): Clipboards => pickPieces(view, CLIPBOARDS);

/** The project that is open, with all that goes with it: its history, its files, and whether it is saved. */
export function createWorkspace(editor: Editor) {
  const history = createEditHistory(editor, releaseDroppedTakes);
  const keptCopies = createKeptCopies(editor, history.isRestoring);
  const overlays = createStore<SessionOverlays>({
    answerDiscard: null,
    isRecordingAtStake: false,
    recoveryNotice: null,
    proxyProgress: null,
  });
  /** The open question about unsaved work. */
  let question: Promise<boolean> | null = null;

  /** Panels that remember pictures which the document no longer shows. */
  const pictureHolders = new Set<PictureHolder>();

  /** All addresses that the editor shows, or can bring back with Undo, Redo, Paste or in a panel. */
  function listHeldUrls(): string[] {
    const document = editor.getDocument();
    const holders = [document, history.getEntries(), getClipboards(editor.getView())];
    const remembered = [...pictureHolders].flatMap((holder) => holder.listUrls());
    return [...document.videoSources, ...listMediaUrls(holders), ...remembered];
  }

  function releaseUnheld(urls: Iterable<string>): void {
    const held = new Set(listHeldUrls());
    const unheld = [...urls].filter((url) => !held.has(url));
    const revoke = () => revokeManagedObjectUrls(unheld);
    // An export that is being prepared may still have to read them.
    if (isPreparingExport()) void untilExportsArePrepared().then(revoke);
    else revoke();
    for (const url of unheld) takeUrls.delete(url);
  }

  /** The sound and the camera video of voiceovers that are in the page's memory. */
  const takeUrls = new Set<string>();
  const listClipUrls = ({ voiceoverSegments, cameraSegments }: EditorHistorySnapshot) => [
    ...voiceoverSegments.map(({ audioUrl }) => audioUrl),
    ...cameraSegments.map(({ videoUrl }) => videoUrl),
  ];

  /** Searching all that is held is slow in a long project, so it waits until no step has the clip on a track. */
  function releaseDroppedTakes(): void {
    for (const url of listClipUrls(editor.getDocument())) if (url.startsWith('blob:')) takeUrls.add(url);
    if (takeUrls.size === 0) return;
    const onTracks = new Set([editor.getDocument(), ...history.getEntries()].flatMap(listClipUrls));
    const dropped = [...takeUrls].filter((url) => !onTracks.has(url));
    if (dropped.length > 0) releaseUnheld(dropped);
  }
  followPieces(editor, ({ view }) => [view.copiedTimelineItem], releaseDroppedTakes);

  function hasUnsavedWork(): boolean {
    const document = editor.getDocument();
    if (document.videoSrc === null) return false;
    return editor.getView().voiceover.phase !== 'idle' || !keptCopies.include(document);
  }

  /** Changes the states that Undo and Redo bring back, and those that are kept in files, along with the document. */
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
    /** For each file that a save has copied into a bundle, the file that it was copied from. */
    originalPaths: new Map<string, string>(),
    listHeldUrls,
    keptCopies,

    /** Puts another recording or project in the place of the open one. `prepare` may edit it before Undo begins. */
    replaceDocument(document: RecordingProjectState, prepare?: () => void): void {
      const before = editor.getDocument();
      const heldBefore = listHeldUrls();
      const { loadGeneration, backgroundStateRevision } = editor.getView();
      keptCopies.forgetAll();
      // Broken off later, a drag would put pieces of this project into the next one.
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
        // A clip on the clipboard may be pasted into the new project.
        cameraPathByUrl: { ...before.cameraPathByUrl, ...document.cameraPathByUrl },
        voiceoverPathByUrl: { ...before.voiceoverPathByUrl, ...document.voiceoverPathByUrl },
      });
      prepare?.();
      // A title card may come first.
      getActions(editor).transport.jumpToStart();
      history.restart();
      releaseUnheld(heldBefore);
    },

    /**
     * Points the document, its history, the clipboards and the panels at other addresses of the same media. It is no undo
     * step.
     */
    replaceUrls(newUrls: ReadonlyMap<string, string>, patch: Partial<RecordingProjectState>): void {
      const getNewUrl = (url: string) => newUrls.get(url) ?? url;
      const replace = <Holder extends object>(holder: Holder) => mapMediaUrls(holder, ({ url }) => getNewUrl(url));
      const heldBefore = listHeldUrls();
      rewriteStates(replace);
      editor.setView(replace(getClipboards(editor.getView())));
      for (const holder of pictureHolders) holder.replaceUrls(getNewUrl);
      editor.restoreDocument({ ...replace(editor.getDocument()), ...patch });
      releaseUnheld(heldBefore);
    },

    /** True when the open work may be given up: it is saved, or the user has said so. */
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
        const isRecordingAtStake = editor.getDocument().projectDir === null && !keptCopies.isVideoImported();
        overlays.update({ answerDiscard, isRecordingAtStake });
      });
      question = asked;
      return asked;
    },

    /** Waits for the user's answer if there is a question. */
    isGivenUp: async (): Promise<boolean> => (await question) ?? false,
  };
}
