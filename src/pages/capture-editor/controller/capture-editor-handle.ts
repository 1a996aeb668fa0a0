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
 * One open screenshot: its two stores and the commands that menu, dock, panels, canvas and keyboard share. The handle
 * and its functions never change, so a component is drawn again only for what it reads with `useStore`.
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

    /** Only a screenshot that nothing has framed yet takes the user's start-up preset. */
    applyStartupPreset: !launch.manifest && launch.defaultSource !== 'area-capture-edit' && !launch.initialFrameStyle,

    /** Windows and whole screens have no margins to even out, and a crop by hand is left alone. */
    offersBalance: ({ cropRegionSource }: CaptureManifest): boolean =>
      (launch.captureMode ?? 'area') === 'area' && cropRegionSource !== 'manual',
  };
}
