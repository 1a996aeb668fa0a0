/**
 * Builds a small WebAssembly function, for a loop that needs SIMD instructions. Code is a list of bytes: the operands,
 * then the operation.
 */
export type Code = number[];

/** Encodes a non-negative number as LEB128. The sign bit is clear, so the result is valid as a signed number, too. */
const number = (value: number): Code => (value < 64 ? [value] : [(value & 127) | 128, ...number(value >> 7)]);
const sized = (bytes: Code): Code => [...number(bytes.length), ...bytes];
const vector = (operation: number, ...operands: Code[]): Code => [...operands.flat(), 0xfd, ...number(operation)];
const name = (text: string): Code => sized([...new TextEncoder().encode(text)]);

export const get = (local: number): Code => [0x20, local];
export const set = (local: number, value: Code): Code => [...value, 0x21, local];
export const doWhile = (statements: Code[], condition: Code): Code => [
  ...[0x03, 0x40],
  ...statements.flat(),
  ...[...condition, 0x0d, 0, 0x0b],
];

export const i32 = {
  of: (value: number): Code => [0x41, ...number(value)],
  add: (one: Code, other: Code): Code => [...one, ...other, 0x6a],
  multiply: (one: Code, other: Code): Code => [...one, ...other, 0x6c],
  isLess: (one: Code, other: Code): Code => [...one, ...other, 0x49],
};

export const v128 = {
  of: (lanes: Int16Array | Int32Array): Code => [...vector(0x0c), ...new Uint8Array(lanes.buffer)],
  load: (address: Code, offset: number): Code => [...vector(0x00, address), 0, ...number(offset)],
  /** Stores the first 4 or 8 bytes of a vector. */
  store: (byteCount: 4 | 8, address: Code, offset: number, value: Code): Code => [
    ...vector(byteCount === 4 ? 0x5a : 0x5b, address, value),
    ...[0, ...number(offset), 0],
  ],
  /** Selects any 16 of the 32 bytes of two vectors. */
  pick: (one: Code, other: Code, indexOf: (byte: number) => number): Code => [
    ...vector(0x0d, one, other),
    ...Array.from({ length: 16 }, (_, byte) => indexOf(byte)),
  ],
  and: (one: Code, other: Code) => vector(0x4e, one, other),
};

export const i16x8 = {
  add: (one: Code, other: Code) => vector(0x8e, one, other),
  shiftRight: (value: Code, bits: number) => vector(0x8d, value, i32.of(bits)),
};

export const i32x4 = {
  add: (one: Code, other: Code) => vector(0xae, one, other),
  shiftRight: (value: Code, bits: number) => vector(0xac, value, i32.of(bits)),
  /** Multiplies 16-bit lanes and adds neighbouring products. */
  dot: (one: Code, other: Code) => vector(0xba, one, other),
};

export const createMemory = (byteLength: number) => new WebAssembly.Memory({ initial: Math.ceil(byteLength / 65_536) });

/** Compiles a function. Its local variables are first the parameters, which are integers, then the vectors. */
export function compile(
  memory: WebAssembly.Memory,
  { parameterCount, vectorCount }: { parameterCount: number; vectorCount: number },
  body: Code,
): (...parameters: number[]) => void {
  const [I32, V128] = [0x7f, 0x7b];
  const sectionOfOne = (id: number, entry: Code) => [id, ...sized([1, ...entry])];
  const bytes = [
    ...[0, 0x61, 0x73, 0x6d, 1, 0, 0, 0],
    ...sectionOfOne(1, [0x60, ...sized(Array(parameterCount).fill(I32)), 0]), // its type
    ...sectionOfOne(2, [...name('host'), ...name('memory'), 2, 0, 0]), // imports
    ...sectionOfOne(3, [0]), // functions
    ...sectionOfOne(7, [...name('run'), 0, 0]), // exports
    ...sectionOfOne(10, sized([1, vectorCount, V128, ...body, 0x0b])), // code
  ];
  const { exports } = new WebAssembly.Instance(new WebAssembly.Module(new Uint8Array(bytes)), { host: { memory } });
  return exports.run as (...parameters: number[]) => void;
}
