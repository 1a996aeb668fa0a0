import type { DesktopDisplay } from './desktop-records';

/** Height of the menu bar at the top of every display. */
const MENU_BAR_HEIGHT = 25;
/** Height of the Dock at the bottom of the first display. */
const DOCK_HEIGHT = 74;
const FIRST_DISPLAY_ID = 1;
const USUAL_DISPLAY = '1600x1000';

export interface RunOptions {
  displays: DesktopDisplay[];
  isPackaged: boolean;
  isOpenedAtLogin: boolean;
  /**
   * File descriptor of a pipe. The application ends when the other end closes, so it can't outlive the process that
   * started it.
   */
  lifeline: number | null;
  /** Modules to load before the application's main module. */
  required: string[];
  /** The command-line options as given, for a relaunch. */
  given: string[];
  applicationFolder: string;
  applicationArguments: string[];
}

const USAGE = `Usage: run.js [options] <application folder> [arguments]

  --display=<width>x<height>[@<scale factor>]  a display, in points; once for each, from left to right
  --packaged           run the application as an installed one
  --opened-at-login    tell the application that the login started it
  --lifeline=<number>  end when the other end of this open file is closed
  --require=<file>     run this module before the application's own`;

function parseDisplay(text: string, index: number, x: number): DesktopDisplay {
  const [, width, height, scaleFactor = '1'] = text.match(/^([1-9]\d*)x([1-9]\d*)(?:@([\d.]+))?$/) ?? [];
  if (!width || !height) throw new Error(`"${text}" is no display. Write it as 1600x1000 or 1280x800@2.`);
  const bounds = { x, y: 0, width: Number(width), height: Number(height) };
  return {
    id: FIRST_DISPLAY_ID + index,
    label: index === 0 ? 'Built-in Display' : `Display ${index + 1}`,
    bounds,
    workArea: {
      ...bounds,
      y: MENU_BAR_HEIGHT,
      height: bounds.height - MENU_BAR_HEIGHT - (index === 0 ? DOCK_HEIGHT : 0),
    },
    scaleFactor: Number(scaleFactor),
    refreshRateHz: 60,
    isInternal: index === 0,
  };
}

/** Parses displays such as "1600x1000" and places them side by side, from left to right. */
export function arrangeDisplays(texts: readonly string[]): DesktopDisplay[] {
  let x = 0;
  return texts.map((text, index) => {
    const display = parseDisplay(text, index, x);
    x += display.bounds.width;
    return display;
  });
}

export function parseRunOptions(argv: readonly string[]): RunOptions {
  const count = argv.findIndex((argument) => !argument.startsWith('--'));
  if (count < 0) throw new Error(`No application folder is given.\n\n${USAGE}`);
  const given = argv.slice(0, count);
  const displays: string[] = [];
  const required: string[] = [];
  let lifeline: number | null = null;
  const flags = { '--packaged': false, '--opened-at-login': false };
  for (const option of given) {
    if (option.startsWith('--display=')) displays.push(option.slice('--display='.length));
    else if (option.startsWith('--require=')) required.push(option.slice('--require='.length));
    else if (option.startsWith('--lifeline=')) lifeline = Number(option.slice('--lifeline='.length));
    else if (option in flags) flags[option as keyof typeof flags] = true;
    else throw new Error(`The option "${option}" is not known.\n\n${USAGE}`);
  }
  return {
    displays: arrangeDisplays(displays.length > 0 ? displays : [USUAL_DISPLAY]),
    isPackaged: flags['--packaged'],
    isOpenedAtLogin: flags['--opened-at-login'],
    lifeline,
    required,
    given: [...given],
    applicationFolder: argv[count]!,
    applicationArguments: argv.slice(count + 1),
  };
}
