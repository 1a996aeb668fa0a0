import { AREA_PRESET_LEGACY_SOURCE, decodeAreaPresets } from '#page-services/area-presets';
import { followNews } from '#page-services/follow-news';
import { loadPresetCache, subscribePresetCache } from '#page-services/preset-cache';
import type { Dock } from './dock-store';

const loadAreaPresets = () =>
  loadPresetCache('area', AREA_PRESET_LEGACY_SOURCE).catch((error) => {
    console.error('[dock] area preset load failed', error);
    throw error;
  });

/** Keeps the stored areas at hand for their shortcuts. Gives the function that ends this. */
export const followAreaPresets = ({ fields }: Dock): (() => void) =>
  followNews(
    loadAreaPresets,
    (callback) => subscribePresetCache('area', callback),
    ({ records }) => {
      fields.areaPresets = decodeAreaPresets(records);
    },
  );
