import './launched-recording.css';
import type { Editor } from './editor/editor';
import { useDocument } from './editor/use-editor-state';

export function LaunchedRecording({ editor }: { editor: Editor }) {
  const videoSrc = useDocument(editor, (document) => document.videoSrc);
  // biome-ignore lint/a11y/useMediaCaption: nobody has written captions for a fresh recording.
  return videoSrc && <video className="recording" src={videoSrc} controls preload="auto" />;
}
