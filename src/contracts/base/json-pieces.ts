/**
 * Turns a value into JSON text without building the whole text at once. Records are walked field
 * by field, lists in groups of items, and the fragments are collected until a piece is long
 * enough. A piece may exceed the limit, since fragments aren't cut.
 */
const ITEMS_AT_ONCE = 1000;
const PIECE_LENGTH = 2_000_000;

const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

function* stringifyParts(value: unknown): Generator<string> {
  if (Array.isArray(value)) {
    yield '[';
    for (let start = 0; start < value.length; start += ITEMS_AT_ONCE) {
      // Drops the group's own brackets, so that 2500 items become one list.
      const items = JSON.stringify(value.slice(start, start + ITEMS_AT_ONCE)).slice(1, -1);
      yield start === 0 ? items : `,${items}`;
    }
    yield ']';
  } else if (isRecord(value)) {
    // Remains "{" until a field is written, which also reveals an empty record.
    let separator = '{';
    for (const [key, field] of Object.entries(value)) {
      if (field === undefined) continue;
      yield `${separator}${JSON.stringify(key)}:`;
      yield* stringifyParts(field);
      separator = ',';
    }
    yield separator === '{' ? '{}' : '}';
  } else {
    yield JSON.stringify(value);
  }
}

/** Gives the same text as `JSON.stringify` in pieces, for data whose text is too long for one string. */
export function* stringifyInPieces(value: unknown, pieceLength = PIECE_LENGTH): Generator<string> {
  let piece = '';
  for (const part of stringifyParts(value)) {
    piece += part;
    if (piece.length < pieceLength) continue;
    yield piece;
    piece = '';
  }
  if (piece) yield piece;
}
