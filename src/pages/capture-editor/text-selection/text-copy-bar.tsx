/*
 * Offers one button for the selected words and one for all of them. A click writes the words to
 * the clipboard, and only if that succeeds does it start the highlight on the screenshot and turn
 * the clicked button into "Copied" for a moment.
 */
import { type ReactNode, useEffect, useRef, useState } from 'react';
import { DockCollapsible } from '#shared/dock-bar/dock-collapsible.tsx';
import { useMeasuredWidth } from '#shared/dock-bar/use-measured-width.ts';
import {
  CaptureCopyAllTextIcon,
  CaptureCopySelectedTextIcon,
  CaptureCopySuccessIcon,
} from '#ui-kit/icons/copy-icons.tsx';
import styles from './text-selection.module.css';
import { copyRegions, type TextSelection } from './use-text-selection';

const COPIED_NOTICE_MS = 1600;

const buttons = {
  selected: { label: 'Copy selected', Icon: CaptureCopySelectedTextIcon },
  regions: { label: 'Copy all texts', Icon: CaptureCopyAllTextIcon },
  copied: { label: 'Copied', Icon: CaptureCopySuccessIcon },
};

/**
 * Names both a list in `TextSelection` and an entry in `buttons`, so the three must keep the same
 * keys.
 */
type CopyScope = 'selected' | 'regions';

/** Container that animates its width when its content changes. */
function AnimatedWidth({ children }: { children: ReactNode }) {
  // The inner span is measured and the outer one gets the width, so the measurement follows the
  // content and not the width being animated.
  const content = useRef<HTMLSpanElement>(null);
  const width = useMeasuredWidth(content);
  return (
    <span className={styles.animatedWidth} style={{ width }}>
      <span ref={content}>{children}</span>
    </span>
  );
}

/** Bar under the frame with buttons to copy the recognised text. */
export function TextCopyBar({ selection }: { selection: TextSelection }) {
  // A new object for each copy makes the effect run again, so copying the same scope twice
  // restarts the 1600 ms.
  const [copied, setCopied] = useState<{ scope: CopyScope } | null>(null);
  useEffect(() => {
    if (!copied) return;
    const timer = setTimeout(setCopied, COPIED_NOTICE_MS, null);
    return () => clearTimeout(timer);
  }, [copied]);

  async function copy(scope: CopyScope): Promise<void> {
    // `selection` is the one from the render that was clicked. The highlight therefore marks the
    // words that were copied, even if the selection changes during the wait.
    if (!(await copyRegions(selection[scope]))) return;
    selection.showCopied(selection[scope]);
    setCopied({ scope });
  }

  function renderButton(scope: CopyScope) {
    // Only the button whose scope was copied changes its label and icon.
    const { label, Icon } = buttons[copied?.scope === scope ? 'copied' : scope];
    return (
      <button type="button" className={styles.copyButton} onClick={() => copy(scope)}>
        <AnimatedWidth>
          <Icon size={18} aria-hidden />
          {label}
        </AnimatedWidth>
      </button>
    );
  }

  return (
    <div className={styles.bar} data-text-selection aria-live="polite">
      <DockCollapsible expanded={selection.selected.length > 0} gap={0}>
        {renderButton('selected')}
      </DockCollapsible>
      {renderButton('regions')}
    </div>
  );
}
