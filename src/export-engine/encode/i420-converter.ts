import type { Size } from '#contracts/base/geometry';
import { type Code, compile, createMemory, doWhile, get, i16x8, i32, i32x4, set, v128 } from './wasm-code';

type Weights = [number, number, number];

/** Weights of red, green and blue for limited-range BT.709, as fixed-point numbers with 15 fractional bits. */
const LUMA: Weights = [5983, 20127, 2032];
const BLUE_DIFFERENCE: Weights = [-3298, -11094, 14392];
const RED_DIFFERENCE: Weights = [14392, -13072, -1320];
const WEIGHT_BITS = 15;
/** Number of pixels converted at once. Rows are padded to a multiple of it. */
const STEP = 8;

/** Indices of the function's local variables: its positions in the luma and chroma planes, and the end position. */
const [PIXEL, BLOCK, END] = [0, 1, 2];
const [TOP_LEFT, TOP_RIGHT, BOTTOM_LEFT, BOTTOM_RIGHT] = [3, 4, 5, 6];

/** Four colours in 16-bit lanes: `outer` has the first and third channels, `inner` the second and the unused fourth. */
interface Colors {
  outer: Code;
  inner: Code;
}

const pairs = (first: number, second: number) =>
  v128.of(Int16Array.from({ length: 8 }, (_, lane) => (lane % 2 ? second : first)));

const colorsOf = (pixels: Code): Colors => ({
  outer: v128.and(pixels, pairs(255, 255)),
  inner: i16x8.shiftRight(pixels, 8),
});

const addColors = (one: Colors, other: Colors): Colors => ({
  outer: i16x8.add(one.outer, other.outer),
  inner: i16x8.add(one.inner, other.inner),
});

/** Writes the code that calculates one component (luma, or one of the chroma values) of four colours. */
function calculateLevels(
  { outer, inner }: Colors,
  [first, second, third]: Weights,
  zeroLevel: number,
  bits: number,
): Code {
  const sum = i32x4.add(i32x4.dot(outer, pairs(first, third)), i32x4.dot(inner, pairs(second, 0)));
  return i32x4.shiftRight(i32x4.add(sum, v128.of(new Int32Array(4).fill((zeroLevel + 0.5) * 2 ** bits))), bits);
}

const toBytes = (left: Code, right = left) => v128.pick(left, right, (byte) => (4 * byte) % 32);

/** Writes the code that adds up neighbouring pixels of a row, for their mean colour. */
function addNeighbours(left: number, right: number): Colors {
  const everyOther = (first: number) =>
    colorsOf(v128.pick(get(left), get(right), (byte) => 8 * (byte >> 2) + 4 * first + (byte % 4)));
  return addColors(everyOther(0), everyOther(1));
}

/** Writes the code that converts two rows of pixels. */
function writeRowPair([luma, blue, red]: PlaneLayout[], isBlueFirst: boolean): Code {
  const { stride } = luma!;
  const inByteOrder = (weights: Weights) => (isBlueFirst ? (weights.toReversed() as Weights) : weights);
  const load = (local: number, pixels: number) =>
    set(local, v128.load(i32.multiply(get(PIXEL), i32.of(4)), 4 * pixels));
  const lumaOf = (local: number) => calculateLevels(colorsOf(get(local)), inByteOrder(LUMA), 16, WEIGHT_BITS);
  const blocks = addColors(addNeighbours(TOP_LEFT, TOP_RIGHT), addNeighbours(BOTTOM_LEFT, BOTTOM_RIGHT));
  // Converts the mean colour of a block's four pixels. The two additional bits divide their sum by four.
  const chromaOf = (weights: Weights) => toBytes(calculateLevels(blocks, inByteOrder(weights), 128, WEIGHT_BITS + 2));
  return doWhile(
    [
      load(TOP_LEFT, 0),
      load(TOP_RIGHT, STEP / 2),
      load(BOTTOM_LEFT, stride),
      load(BOTTOM_RIGHT, stride + STEP / 2),
      v128.store(8, get(PIXEL), luma!.offset, toBytes(lumaOf(TOP_LEFT), lumaOf(TOP_RIGHT))),
      v128.store(8, get(PIXEL), luma!.offset + stride, toBytes(lumaOf(BOTTOM_LEFT), lumaOf(BOTTOM_RIGHT))),
      v128.store(4, get(BLOCK), blue!.offset, chromaOf(BLUE_DIFFERENCE)),
      v128.store(4, get(BLOCK), red!.offset, chromaOf(RED_DIFFERENCE)),
      set(PIXEL, i32.add(get(PIXEL), i32.of(STEP))),
      set(BLOCK, i32.add(get(BLOCK), i32.of(STEP / 2))),
    ],
    i32.isLess(get(PIXEL), get(END)),
  );
}

/**
 * Converts opaque pixels of four bytes into limited-range BT.709 I420. Width and height must be even. Uses SIMD
 * instructions, because a JavaScript loop takes longer than drawing the frame.
 */
export class I420Converter {
  /** Memory that holds the pixels to convert, and then the result. */
  readonly bytes: Uint8Array;
  readonly pixelLayout: [PlaneLayout];
  readonly planeLayout: PlaneLayout[];
  private readonly stride: number;
  private readonly convertRowPair: (pixel: number, block: number, end: number) => void;

  constructor(
    private readonly size: Size,
    isBlueFirst: boolean,
  ) {
    const stride = STEP * Math.ceil(size.width / STEP);
    const area = stride * size.height;
    const memory = createMemory(5.5 * area);
    this.stride = stride;
    this.bytes = new Uint8Array(memory.buffer);
    this.pixelLayout = [{ offset: 0, stride: 4 * stride }];
    this.planeLayout = [
      { offset: 4 * area, stride },
      { offset: 5 * area, stride: stride / 2 },
      { offset: 5.25 * area, stride: stride / 2 },
    ];
    const code = writeRowPair(this.planeLayout, isBlueFirst);
    this.convertRowPair = compile(memory, { parameterCount: 3, vectorCount: 4 }, code);
  }

  convert(): void {
    const { stride } = this;
    for (let pixel = 0; pixel < stride * this.size.height; pixel += 2 * stride) {
      this.convertRowPair(pixel, pixel / 4, pixel + stride);
    }
  }
}
