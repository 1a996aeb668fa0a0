import { getWindowBounds, windowBounds } from './window-bounds';

/** Icons by application, shared by all its windows. */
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

/** Reads the icons of all open windows, which is slow. Callers share a read that is already running. */
function warmWindowIcons(): Promise<void> {
  reading ??= readIcons();
  return reading;
}

/** Reads the icons of all open windows in advance, unless some are already cached. */
export function prepareWindowIcons(): void {
  if (iconByBundlePath.size === 0) void warmWindowIcons();
}

export const forgetWindowIcons = () => iconByBundlePath.clear();

/** Returns the icons of the current windows by window id. Windows without a known icon are left out. */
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
