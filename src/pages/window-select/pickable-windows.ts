import type { WindowInfo } from '#contracts/capture/screen-sources';

/**
 * Names under which the system lists the application's windows. During development, this is the name of the runtime.
 */
const OWN_APP_OWNER_NAMES = ['lumarek', 'electron'];
const PICKABLE_OWN_WINDOW_NAMES = ['dashboard', 'recording editor', 'capture editor'];

const normalize = (name: string) => name.trim().toLowerCase();

/**
 * Whether a window can be recorded. Of the application's own windows, only the library and the editors can, but not the
 * dock or overlays.
 */
export const isPickableWindow = ({ owner, name }: WindowInfo): boolean =>
  !OWN_APP_OWNER_NAMES.includes(normalize(owner)) || PICKABLE_OWN_WINDOW_NAMES.includes(normalize(name));
