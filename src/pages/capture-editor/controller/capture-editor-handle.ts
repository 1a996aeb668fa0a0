import type { CaptureEditorLaunchData } from '#contracts/editing/editor-launch';
import type { CaptureManifest } from '#contracts/project/capture-manifest';
import { createStore } from '#page-services/store';
import { createCaptureStore } from '../document/capture-store';
import { buildInitialDocument } from '../document/initial-document';
import { createCropCommands } from './crop-commands';
import { type EditorContext, INITIAL_VIEW_STATE } from './editor-context';
import { createFramingCommands } from './framing-commands';
import { createSelectionCommands } from './selection-commands';
import { createToolCommands } from './tool-commands';

export type CaptureEditorHandle = ReturnType<typeof createCaptureEditorHandle>;

/**
 * Creates the handle of an open screenshot: its two stores and the commands of menu, dock, panels, canvas and keyboard.
 * The handle never changes, so a component renders again only for values that it reads with `useStore`.
 */
export function createCaptureEditorHandle(launch: CaptureEditorLaunchData) {
  const context: EditorContext = {
    store: createCaptureStore(buildInitialDocument(launch)),
    view: createStore(INITIAL_VIEW_STATE),
  };
  return {
    ...context,
    ...createToolCommands(context),
    ...createSelectionCommands(context),
    ...createFramingCommands(context),
    ...createCropCommands(context),

    hasDamagedManifest: launch.hasDamagedManifest === true,

    /** The user's start-up preset is only for screenshots that have no look of their own yet. */
    applyStartupPreset: !launch.manifest && launch.defaultSource !== 'area-capture-edit' && !launch.initialFrameStyle,

    /**
     * Whether the automatic crop for equal margins is available. It is only for screenshots of a selected area that
     * weren't cropped by hand.
     */
    canBalance: ({ cropRegionSource }: CaptureManifest): boolean =>
      (launch.captureMode ?? 'area') === 'area' && cropRegionSource !== 'manual',
  };
}
