import { findChromium } from '../../../stand-ins/desktop/chromium/find-chromium';
import { TOOL_BAR_FEATURES } from '../../../stand-ins/desktop/chromium/tool-bar-features';

/** This list takes the place of Playwright's own, of which these matter: no input is dropped, and nothing is fetched. */
const FEATURES_OFF = [
  ...TOOL_BAR_FEATURES,
  'PaintHolding',
  'HttpsUpgrades',
  'HttpsFirstBalancedModeAutoEnable',
  'MediaRouter',
  'OptimizationHints',
  'Translate',
];

/** How Playwright starts the installed Chromium. */
export const getBrowserOptions = () => ({
  executablePath: findChromium(),
  args: ['--disable-quic', `--disable-features=${FEATURES_OFF.join(',')}`],
});
