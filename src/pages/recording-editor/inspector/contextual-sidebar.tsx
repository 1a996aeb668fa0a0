/*
 * Chooses what the right-hand column of the editor shows. `choosePanel` reduces the editor state
 * to a panel name and an item id, and a name found in `PANELS` wins over everything else. With no
 * such panel, a document without video leaves the column empty, and one with video gets either the
 * layers list or the transcript. The user's choice between those two lives in the view state as
 * `sidebarMode`, so other panels can set it too.
 */
import { memo, type ReactNode, useState } from 'react';
import { Switcher } from '#ui-kit/buttons/segmented-control.tsx';
import type { Editor } from '../editor/editor';
import { useDocument, useShallowEditorState, useView } from '../editor/use-editor-state';
import type { SubtitlePresets } from '../presets/use-subtitle-presets';
import { TranscriptPanel } from '../transcript/transcript-panel';
import { FillerBlockSettingsPanel } from './card/card-panel';
import { canTranscribe, choosePanel, type PanelName } from './choose-panel';
import { type PanelProps, SoftDivider } from './inspector-panel';
import { createFolds } from './layers/folds';
import { LayersPanel } from './layers/layers-panel';
import { AudioSettingsPanel } from './panels/audio-panel';
import { CameraSettingsPanel } from './panels/camera-panel';
import { ClipSettingsPanel } from './panels/clip-panel';
import { CropSettingsPanel } from './panels/crop-settings-panel';
import { BlurSettingsPanel, ImageSettingsPanel, TextOverlaySettingsPanel } from './panels/overlay-panels';
import { TrimSettingsPanel } from './panels/trim-panel';
import styles from './sidebars.module.css';
import { ZoomSettingsPanel } from './zoom/zoom-panel';

/**
 * `captions` is left out because the transcript panel handles it. For other names the `Record`
 * type demands an entry, so adding a `PanelName` without a panel fails to compile.
 */
const PANELS: Record<Exclude<PanelName, 'captions'>, (props: PanelProps) => ReactNode> = {
  crop: CropSettingsPanel,
  zoom: ZoomSettingsPanel,
  text: TextOverlaySettingsPanel,
  image: ImageSettingsPanel,
  blur: BlurSettingsPanel,
  card: FillerBlockSettingsPanel,
  audio: AudioSettingsPanel,
  trim: TrimSettingsPanel,
  clip: ClipSettingsPanel,
  camera: CameraSettingsPanel,
};

const MODES = [
  { value: 'timeline', label: 'Timeline' },
  { value: 'transcript', label: 'Transcript' },
] as const;

interface ContextualSidebarProps {
  editor: Editor;
  subtitlePresets: SubtitlePresets;
}

/** The right sidebar: settings of the selected item, or else the layers or the transcript. */
export const ContextualSidebar = memo(function ContextualSidebar({ editor, subtitlePresets }: ContextualSidebarProps) {
  const { name, id } = useShallowEditorState(editor, choosePanel);
  const hasVideo = useDocument(editor, ({ videoSrc }) => videoSrc !== null);
  const hasModes = useDocument(editor, canTranscribe);
  const mode = useView(editor, (view) => view.sidebarMode);
  // Collapsed rows of the layers list. Stored here, because the list is removed while another panel is visible.
  const [folds] = useState(createFolds);

  function renderContent() {
    if (name !== null && name !== 'captions') {
      const Panel = PANELS[name];
      // The key remounts the panel when another item of the same kind is selected. Without it,
      // React would reuse the instance and carry local state, such as half-typed input, over to
      // the new item.
      return <Panel key={id} editor={editor} id={id} />;
    }
    if (!hasVideo) return null;
    // The switch between timeline and transcript is hidden while the caption settings are open,
    // since `name` is then `captions`. If the document cannot be transcribed, a stored mode of
    // `transcript` is ignored and the layers are shown.
    const showsModes = name === null && hasModes;
    return (
      <>
        {showsModes && (
          <Switcher options={MODES} value={mode} onChange={(sidebarMode) => editor.setView({ sidebarMode })} />
        )}
        {showsModes && <SoftDivider />}
        {name === 'captions' || (hasModes && mode === 'transcript') ? (
          // Stays at the same place in the React tree when the caption settings open or close, so that React keeps
          // typed text.
          <TranscriptPanel editor={editor} savedPresets={subtitlePresets} />
        ) : (
          <LayersPanel editor={editor} folds={folds} />
        )}
      </>
    );
  }

  return (
    <section className={styles.content} aria-label="Inspector">
      {renderContent()}
    </section>
  );
});
