import { getWindowBounds, windowBounds } from './window-bounds';

/** An application has one icon, however many windows it has open. */
const iconByBundlePath = new Map<string, string>();
let reading: Promise<void> | null = null;

async function readIcons(): Promise<void> {
  try {
    for (const { bundlePath, appIcon } of await getWindowBounds(true)) {
      if (bundlePath && appIcon) iconByBundlePath.set(bundlePath, appIcon);
    }
  } finally {
    reading = null;
  }
}

/** Drawing the icons takes long, so it happens once for everybody who asks meanwhile. */
function warmWindowIcons(): Promise<void> {
  reading ??= readIcons();
  return reading;
}

/** Reads the icons ahead of their use, if there are none yet. */
export function prepareWindowIcons(): void {
  if (iconByBundlePath.size === 0) void warmWindowIcons();
}

export const forgetWindowIcons = () => iconByBundlePath.clear();

/** The icons of the windows in the current list, by window. Those without a known one are left out. */
export async function getWindowIcons(): Promise<Record<number, string>> {
  const windows = await windowBounds.getWindowBoundsForSession();
  if (windows.some(({ bundlePath }) => bundlePath && !iconByBundlePath.has(bundlePath))) await warmWindowIcons();
  return Object.fromEntries(
    windows.flatMap(({ id, bundlePath = '' }) => {
      const icon = iconByBundlePath.get(bundlePath);
      return icon ? [[id, icon]] : [];
    }),
  );
}
