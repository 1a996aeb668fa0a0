/** Fixed shortcuts, listed in the settings for reference. The area selection and the editors implement them. */
export interface ShortcutReferenceItem {
  /**
   * Also serves as the React key of its row, so it must be unique within one list. The same label
   * may appear again in another group.
   */
  label: string;
  /** Keys to display, or null if the command has no shortcut. */
  accelerator: string | null;
}

/**
 * An accelerator here can name alternatives as well as keys pressed together.
 * "Shift+Up+Down+Left+Right" is displayed as ⇧ ↑ ↓ ← →, meaning Shift with one of the arrow keys.
 * Such strings are for display and do not describe a single key press.
 */
export const AREA_SELECTION_SHORTCUTS: ShortcutReferenceItem[] = [
  { label: 'Cancel area selection', accelerator: 'Escape' },
  { label: 'Move selected area', accelerator: 'Up+Down+Left+Right' },
  { label: 'Move area by 10px', accelerator: 'Shift+Up+Down+Left+Right' },
  { label: 'Resize selected area', accelerator: 'CommandOrControl+Up+Down+Left+Right' },
  { label: 'Resize area by 10px', accelerator: 'CommandOrControl+Shift+Up+Down+Left+Right' },
];

/** Keys for the tools of the screenshot editor, which imports them from here. */
export const CAPTURE_TOOL_SHORTCUTS = {
  pointer: { label: 'Pointer tool', accelerator: 'V' },
  rectangle: { label: 'Rectangle tool', accelerator: 'R' },
  circle: { label: 'Circle tool', accelerator: 'O' },
  line: { label: 'Line tool', accelerator: 'L' },
  arrow: { label: 'Arrow tool', accelerator: 'Shift+L' },
  text: { label: 'Text tool', accelerator: 'T' },
  image: { label: 'Image tool', accelerator: 'I' },
  annotation: { label: 'Draw tool', accelerator: 'D' },
  numbered: { label: 'Number marker tool', accelerator: 'N' },
  blur: { label: 'Blur tool', accelerator: 'B' },
};

/**
 * Each property name becomes a section title on the shortcuts page, and sections and rows appear
 * in the order written here. The tool keys are spread in from their own table, so a tool added
 * there shows up in the "Capture editor" group without a change here. Within one accelerator, no
 * two keys may share a symbol, because the symbols are used as React keys: "Command+Meta" would
 * give ⌘ twice. A null accelerator, as for "Export", is displayed as "Not assigned".
 */
export const EDITOR_SHORTCUTS: Record<string, ShortcutReferenceItem[]> = {
  'General editor': [
    { label: 'Undo', accelerator: 'CommandOrControl+Z' },
    { label: 'Redo', accelerator: 'CommandOrControl+Shift+Z' },
    { label: 'Redo alternate', accelerator: 'CommandOrControl+Y' },
    { label: 'Export', accelerator: null },
    { label: 'Close panel or deselect', accelerator: 'Escape' },
    { label: 'Delete selected item', accelerator: 'Backspace' },
    { label: 'Zoom timeline in', accelerator: 'Plus' },
    { label: 'Zoom timeline out', accelerator: 'Minus' },
  ],
  'Recorder editor': [
    { label: 'Save project', accelerator: 'CommandOrControl+S' },
    { label: 'Play / pause', accelerator: 'Space' },
    { label: 'Seek 1 second', accelerator: 'Left+Right' },
    { label: 'Seek 5 seconds', accelerator: 'Shift+Left+Right' },
    { label: 'Copy selected properties', accelerator: 'CommandOrControl+C' },
    { label: 'Paste selected properties', accelerator: 'CommandOrControl+V' },
    { label: 'Reset selected properties', accelerator: 'CommandOrControl+R' },
    { label: 'Move selected zoom or voiceover', accelerator: 'Left+Right' },
    { label: 'Move crop', accelerator: 'Up+Down+Left+Right' },
    { label: 'Resize crop', accelerator: 'CommandOrControl+Up+Down+Left+Right' },
    { label: 'Duplicate selected filler block', accelerator: 'CommandOrControl+D' },
    { label: 'Force delete selected block', accelerator: 'CommandOrControl+Backspace' },
  ],
  'Capture editor': [
    { label: 'Cut selected layer', accelerator: 'CommandOrControl+X' },
    { label: 'Copy selected layer', accelerator: 'CommandOrControl+C' },
    { label: 'Paste layer', accelerator: 'CommandOrControl+V' },
    ...Object.values(CAPTURE_TOOL_SHORTCUTS),
    { label: 'Move selected layer', accelerator: 'Up+Down+Left+Right' },
    { label: 'Resize selected layer', accelerator: 'CommandOrControl+Up+Down+Left+Right' },
  ],
};
