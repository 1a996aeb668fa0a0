/** Parts of the browser's own tool bar. No window shows it, and each part would keep a page busy. */
export const TOOL_BAR_FEATURES = ['WebUIOmniboxPopup', 'WebUIOmniboxAimPopup', 'WebUIOmniboxFullPopup'];
