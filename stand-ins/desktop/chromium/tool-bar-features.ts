/** Parts of the browser's own tool bar, which no window here shows: each would keep a page busy all the time. */
export const TOOL_BAR_FEATURES = ['WebUIOmniboxPopup', 'WebUIOmniboxAimPopup', 'WebUIOmniboxFullPopup'];
