/*
 * Shows one screenshot and decides when its time is held, released or ended. Pointer events serve
 * two purposes: they tell the bridge whether the pointer rests on the card, and they feed
 * `useCardDrag`, which ends in a dismissal or a file drag. The close button, a swipe and the
 * bridge's timeout all go through `close`, and `useCardExit` lets only the first exit count. Once
 * an exit has begun, no new drag can start.
 */
import { Check } from 'lucide-react';
import { type PointerEvent, useEffect, useEffectEvent, useRef } from 'react';
import type { CapturePreviewPayload } from '#contracts/capture/screenshot';
import { getPageBridge } from '#page-services/page-bridge';
import { CardActions } from './card-actions';
import styles from './preview-card.module.css';
import { PreviewThumbnail } from './preview-thumbnail';
import { useCardDrag } from './use-card-drag';
import { useCardExit } from './use-card-exit';

/**
 * Offset in pixels at which a pulled card has faded out completely.
 */
const INVISIBLE_AT_OFFSET = 160;

/**
 * Fades in proportion to the pull: an offset of 40 gives an opacity of 0.75. The lower limit keeps
 * it from going negative beyond 160.
 */
const pullBy = (offset: number) => ({
  transform: `translateX(${offset}px)`,
  opacity: Math.max(0, 1 - Math.abs(offset) / INVISIBLE_AT_OFFSET),
});

interface PreviewCardProps {
  preview: CapturePreviewPayload;
  /** Whether the window is visible, which starts the entry animation of the screenshot's card. */
  isWindowShown: boolean;
}

/** Card with a new screenshot and its actions. Closes after a while, unless the pointer is over the card. */
export function PreviewCard({ preview, isWindowShown }: PreviewCardProps) {
  const { token, position } = preview;
  const bridge = getPageBridge();
  // A ref, because successive pointer events must see the new value at once and nothing rendered
  // depends on it.
  const isPointerHere = useRef(false);
  const isFileDragged = useRef(false);
  const { exit, leave } = useCardExit();

  const close = () => leave('slide', () => bridge.capturePreviewClose({ token }));
  const takeFile = () => {
    // Set before the drag starts, so that pointer events during it neither extend nor release the
    // time.
    isFileDragged.current = true;
    bridge.capturePreviewStartDrag({ token });
  };
  const drag = useCardDrag({
    outward: position === 'left' ? -1 : 1,
    isEnabled: !exit,
    onDismiss: close,
    onTakeFile: takeFile,
  });

  // Reads the current `close` when the timeout comes, without subscribing again at every render.
  const closeAfterTimeout = useEffectEvent(close);
  useEffect(() => {
    const subscriptions = [
      bridge.onCapturePreviewWillClose(() => closeAfterTimeout()),
      bridge.onCapturePreviewDragFinished(() => {
        isFileDragged.current = false;
      }),
    ];
    return () => {
      for (const unsubscribe of subscriptions) unsubscribe();
    };
  }, [bridge]);

  const handlePointer = ({ buttons }: PointerEvent) => {
    if (isFileDragged.current) {
      // Waits for the first event without a pressed button, because the end of a file drag isn't reported.
      if (buttons !== 0) return;
      isFileDragged.current = false;
      // Forgets the earlier visit, so that the code below extends the time again as for a pointer
      // that has just arrived.
      isPointerHere.current = false;
    }
    if (!isPointerHere.current) void bridge.capturePreviewExtend({ token });
    isPointerHere.current = true;
  };
  const release = () => {
    // A pointer that leaves with the file still belongs to the drag, so the time stays held.
    if (!isFileDragged.current) void bridge.capturePreviewRelease({ token });
    isPointerHere.current = false;
  };

  return (
    <article
      className={styles.card}
      aria-label="New screenshot"
      data-position={position}
      data-waiting={isWindowShown ? undefined : ''}
      data-held={drag.isHeld ? '' : undefined}
      data-exit={exit}
      style={drag.offset === 0 ? undefined : pullBy(drag.offset)}
      onPointerEnter={handlePointer}
      onPointerDown={drag.start}
      onPointerMove={(event) => {
        handlePointer(event);
        drag.move(event);
      }}
      onPointerUp={drag.end}
      onPointerCancel={drag.endEarly}
      onPointerLeave={(event) => {
        release();
        drag.endEarly(event);
      }}
    >
      <PreviewThumbnail
        preview={preview}
        className={styles.picture}
        onLoad={() => bridge.capturePreviewReady({ token })}
      />
      {exit === 'copy' ? (
        <p className={styles.copied} role="status">
          <Check size={16} />
          Copied
        </p>
      ) : (
        <CardActions preview={preview} isLeaving={exit !== undefined} leave={leave} onClose={close} />
      )}
    </article>
  );
}
