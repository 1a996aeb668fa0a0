/*
 * Lets the user choose a window to record. It loads the list through the page bridge and leaves
 * highlighting and input to the target picker. A pick first looks up the window's source ID, then
 * sends it together with the window's ID.
 */
import { useState } from 'react';
import type { WindowInfo } from '#contracts/capture/screen-sources';
import { getPageBridge, offeredBridge } from '#page-services/page-bridge';
import { TargetPicker } from '#shared/target-picker/target-picker.tsx';
import { isPickableWindow } from './pickable-windows';
import styles from './window-picker.module.css';

async function pick({ id: windowId }: WindowInfo): Promise<void> {
  const bridge = getPageBridge();
  bridge.sendWindowSelection({ windowId, sourceId: await bridge.findWindowSourceId(windowId) });
}

export function WindowPicker() {
  // Icons by window ID, kept between openings. When new ones arrive, an icon that is already known
  // stays.
  const [icons, setIcons] = useState<Record<number, string>>({});

  // If the list can't be loaded, the rejection reaches the target picker, which logs it and ends
  // its loading phase.
  const loadWindows = async () => {
    const bridge = getPageBridge();
    const windows = await bridge.getWindowBounds();
    // Doesn't wait for the windows' icons, because they take longer than the list and aren't necessary to pick a
    // window.
    bridge.getWindowIcons().then(
      (next) => setIcons((current) => ({ ...next, ...current })),
      () => {},
    );
    // Filtering keeps the order, on which the picker relies to find the frontmost window under the
    // pointer.
    return windows.filter(isPickableWindow);
  };

  return (
    <TargetPicker
      loadTargets={loadWindows}
      nameOf={({ owner, name }) => `${owner}, ${name}`}
      instruction="Click on a window to record it"
      loading={
        <>
          <span className={styles.spinner} />
          Looking for windows…
        </>
      }
      fadeMs={300}
      onPick={pick}
      onCancel={() => offeredBridge().cancelWindowSelection?.()}
    >
      {({ id, owner, appIcon }) => {
        // Without either icon, the first character of the owner's name is shown.
        const icon = icons[id] ?? appIcon;
        return (
          <>
            {icon ? (
              <img className={styles.icon} src={icon} alt="" />
            ) : (
              <span className={styles.icon} aria-hidden>
                {owner.at(0)}
              </span>
            )}
            <span className={styles.owner}>{owner}</span>
          </>
        );
      }}
    </TargetPicker>
  );
}
