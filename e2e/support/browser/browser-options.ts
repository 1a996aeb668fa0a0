import { findChromium } from '../../../stand-ins/desktop/chromium/find-chromium';
import { TOOL_BAR_FEATURES } from '../../../stand-ins/desktop/chromium/tool-bar-features';

/**
 * Chromium features to turn off, in place of Playwright's own list. That list also has features that prevent dropped
 * input and network requests.
 */
const FEATURES_OFF = [
  ...TOOL_BAR_FEATURES,
  'PaintHolding',
  'HttpsUpgrades',
  'HttpsFirstBalancedModeAutoEnable',
  'MediaRouter',
  'OptimizationHints',
  'Translate',
];

/** Returns the options with which Playwright starts the installed Chromium. */
export const getBrowserOptions = () => ({
  executablePath: findChromium(),
  args: ['--disable-quic', `--disable-features=${FEATURES_OFF.join(',')}`],
});
