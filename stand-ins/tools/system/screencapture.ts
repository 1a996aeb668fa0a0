/*
 * Takes a picture of a window, a region or the first display and writes it as a PNG file. The
 * arguments become a request, from which the source and its display are found using the system
 * state. Captured windows are drawn in only when an area is pictured, and the display's scale
 * factor then decides the final size and the resolution noted in the file.
 */
import { writeFileSync } from 'node:fs';
import { CompressionType, FilterType, ResizeFit } from '@napi-rs/image';
import { addPixelsPerPoint } from '../../../src/contracts/editing/png-resolution';
import type { Rectangle } from '../../desktop/desktop-records';
import { capturedWindows, drawWindows } from '../application-windows';
import { connectDesktop } from '../connect-desktop';
import { runCommand } from '../run-program';
import { displayOf, pixelsPerPoint, toGlobalPoints, toScreenPixels } from '../screen-geometry';
import { listWindows, takePicture } from '../screen-program';
import { readSystemState, type SystemState } from '../system-state';

const BLOCKED = 'could not create image from display';

function readRegion(text: string): Rectangle {
  const [x, y, width, height, ...others] = text.split(',').map(Number);
  const region = { x: x!, y: y!, width: width!, height: height! };
  // A missing number is caught here too: "10,20,5" leaves the height undefined, which isn't
  // finite. Negative positions pass, but a size must be above zero.
  if (others.length > 0 || !Object.values(region).every(Number.isFinite) || width! <= 0 || height! <= 0)
    throw new Error(`"${text}" is no region. Write it as x,y,width,height.`);
  return region;
}

/** Returns the source to capture and its display, and the source's position unless it is a window. */
function findSource(system: SystemState, { region, windowId }: Request) {
  // A window wins over a region given along with it. Its null area later keeps other windows from
  // being drawn into its picture.
  if (windowId !== undefined) {
    const window = listWindows().find(({ id }) => String(id) === windowId);
    if (!window) throw new Error(`could not create image from window ${windowId}`);
    return { source: window.id, display: displayOf(system, toGlobalPoints(system, window)), area: null };
  }
  const area = region ?? system.displays[0]!.bounds;
  const display = displayOf(system, area);
  if (!display) throw new Error(BLOCKED);
  return { source: toScreenPixels(system, area), display, area };
}

interface Request {
  outputPath: string;
  region: Rectangle | null;
  windowId: string | undefined;
}

/**
 * Parses the arguments by hand, because a region may begin with a minus sign, which usual parsers take for an option.
 */
function readArguments(args: string[]): Request {
  const options = new Map<string, string>();
  const paths: string[] = [];
  for (let at = 0; at < args.length; at++) {
    const arg = args[at]!;
    // Takes the next argument as the value whatever it looks like, so "-R -100,0,50,50" yields a
    // region left of the origin.
    if (['-t', '-R', '-l'].includes(arg)) options.set(arg, args[++at] ?? '');
    else if (arg.startsWith('-') && !['-x', '-o'].includes(arg)) throw new Error(`The option "${arg}" is unknown.`);
    else if (!arg.startsWith('-')) paths.push(arg);
  }
  const [outputPath, ...others] = paths;
  if (!outputPath || others.length > 0) throw new Error('Name one file for the picture.');
  const type = options.get('-t') ?? 'png';
  if (type !== 'png') throw new Error(`Pictures of the type "${type}" can't be made, only "png".`);
  const region = options.get('-R');
  return { outputPath, region: region === undefined ? null : readRegion(region), windowId: options.get('-l') };
}

await runCommand(async (args) => {
  const request = readArguments(args);
  const system = readSystemState();
  if (!system.canCaptureScreen) throw new Error(BLOCKED);
  const { source, display, area } = findSource(system, request);
  const { width, height, image } = takePicture(source);
  // Has to come before the resize, so that the drawn windows are scaled together with the rest of
  // the picture.
  if (area && system.hasCapturedWindows) {
    const desktop = await connectDesktop(system);
    await drawWindows(image, capturedWindows(desktop.state(), area), { area, system, desktop });
    desktop.close();
  }
  // With a scale factor of 2 and 1 screen pixel per point, the scale is 2 and a picture 100 pixels
  // wide becomes 200. A window on no display counts as having factor 1.
  const scale = (display?.scaleFactor ?? 1) / pixelsPerPoint(system);
  const resize = (pixels: number) => Math.max(1, Math.round(pixels * scale));
  if (scale !== 1) image.resize({ width: resize(width), height: resize(height), fit: ResizeFit.Fill });
  const png = image.pngSync({ compressionType: CompressionType.Fast, filterType: FilterType.Adaptive });
  writeFileSync(request.outputPath, addPixelsPerPoint(png, display?.scaleFactor ?? 1));
});
