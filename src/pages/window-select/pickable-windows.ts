import type { WindowInfo } from '#contracts/capture/screen-sources';

/** An unpackaged application runs under its runtime's name. */
const OWN_APP_OWNER_NAMES = ['lumarek', 'electron'];
const PICKABLE_OWN_WINDOW_NAMES = ['dashboard', 'recording editor', 'capture editor'];

const normalize = (name: string) => name.trim().toLowerCase();

/** Of the application's own windows, only those are offered that people work in: not the dock, nor any overlay. */
export const isPickableWindow = ({ owner, name }: WindowInfo): boolean =>
  !OWN_APP_OWNER_NAMES.includes(normalize(owner)) || PICKABLE_OWN_WINDOW_NAMES.includes(normalize(name));
