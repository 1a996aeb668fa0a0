/** Mouse and keyboard actions on a single control of the recording editor's sidebars. */
import type { ElementQuery } from '../../../stand-ins/desktop/remote/element-query';
import type { RemoteWindow } from '../../../stand-ins/desktop/remote/remote-window';
import { choosingPath } from '../editor-projects';
import type { workWithTimeline } from '../editor-timeline';
import type { Lumarek } from '../machine';

export interface Desk {
  lumarek: Lumarek;
  editor: RemoteWindow;
  timeline: ReturnType<typeof workWithTimeline>;
  /** Path of a picture with 1600 × 900 pixels. */
  imagePath: string;
}

export interface Gesture {
  name: string;
  make: (desk: Desk) => Promise<unknown>;
}

export const LEFT = 'section[aria-label=Settings]';
export const RIGHT = 'section[aria-label=Inspector]';
export const DIALOG = '[role=dialog]';

/** Converts a control into a query. A plain string stands for the button of that name. */
const toQuery = (control: string | ElementQuery): ElementQuery =>
  typeof control === 'string' ? { role: 'button', name: control } : control;

/** Finds a control inside a part of the page, for names that appear more than once. */
export const within = (place: string, name: string) => ({ css: `${place} :not(section)[aria-label="${name}"]` });

export const inTurn = (...gestures: Gesture[]): Gesture => ({
  name: gestures.map(({ name }) => name).join(', '),
  async make(desk) {
    for (const gesture of gestures) await gesture.make(desk);
  },
});

export const click = (...controls: (string | ElementQuery)[]): Gesture => ({
  name: `click ${JSON.stringify(controls)}`,
  async make({ editor }) {
    for (const control of controls) await editor.click(toQuery(control));
  },
});

export const see = (control: string | ElementQuery): Gesture => ({
  name: `see ${JSON.stringify(control)}`,
  make: ({ editor }) => editor.waitFor(toQuery(control)),
});

export const press = (keys: string): Gesture => ({ name: `press ${keys}`, make: ({ editor }) => editor.press(keys) });

export const fill = (place: string, name: string, text: string): Gesture => ({
  name: `type ${JSON.stringify(text)} as "${name}"`,
  make: ({ editor }) => editor.fill(within(place, name), text),
});

export const enter = (place: string, name: string, value: number) => fill(place, name, `${value}\n`);

/** Presses the middle of a slider's track. */
export const slide = (place: string, name: string) =>
  click({ css: `${place} :has(> input[aria-label="${name}"]) + *` });

export const choose = (list: string, option: string) =>
  click({ role: 'combobox', name: list }, { role: 'option', name: option });

export const openPicker = (title: string) => click({ css: `button[aria-label^="${title}: "]` });

export const pickColor = (title: string, hex: string) => inTurn(openPicker(title), fill(DIALOG, 'Hex color', hex));

export const upload = (text: string): Gesture => ({
  name: `upload by "${text}"`,
  make: ({ lumarek, editor, imagePath }) => choosingPath(lumarek, imagePath, () => editor.click({ text })),
});

export const drag = (css: string, x: number, down?: number): Gesture => ({
  name: `drag ${css}`,
  make: ({ editor }) => editor.drag({ css }, { x, y: 0 }, down),
});

/** Moves the playhead to a time of the finished video. */
export const seek = (time: number): Gesture => ({
  name: `seek to ${time} s`,
  make: ({ timeline }) => timeline.clickRuler(time),
});

export const addAsset = (name: string): Gesture => ({
  name: `add "${name}"`,
  make: ({ timeline }) => timeline.addAsset(name),
});
