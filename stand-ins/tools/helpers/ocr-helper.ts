import { runCommand, runProgram } from '../run-program';

/** The columns of tesseract's table, up to the last one used here. */
const COLUMNS = ['level', 'page', 'block', 'paragraph', 'line', 'word', 'x', 'y', 'width', 'height'] as const;
const WORD_LEVEL = 5;
const PAGE_LEVEL = 1;
/** Minimum confidence in percent. Results below it are mostly parts of pictures. */
const LEAST_CONFIDENCE = 40;

function readRow(row: string) {
  const cells = row.split('\t');
  const numbers = Object.fromEntries(COLUMNS.map((name, index) => [name, Number(cells[index])]));
  return {
    ...(numbers as Record<(typeof COLUMNS)[number], number>),
    confidence: Number(cells[COLUMNS.length]),
    text: cells[COLUMNS.length + 1]?.trim() ?? '',
  };
}

await runCommand(([imagePath]) => {
  if (!imagePath) throw new Error('usage: lumarek-ocr-helper PNG_FILE');
  // "--psm 11" finds text anywhere, since text on a screen isn't arranged in columns.
  const table = runProgram('tesseract', [imagePath, '-', '--psm', '11', 'tsv'], {
    env: { ...process.env, OMP_THREAD_LIMIT: '1' },
  });
  const rows = String(table).trimEnd().split('\n').slice(1).map(readRow);
  const page = rows.find(({ level }) => level === PAGE_LEVEL)!;
  const lines: string[] = [];
  return rows
    .filter(({ level, text, confidence }) => level === WORD_LEVEL && text && confidence >= LEAST_CONFIDENCE)
    .map(({ block, paragraph, line, x, y, width, height, text }) => {
      const name = [block, paragraph, line].join();
      if (!lines.includes(name)) lines.push(name);
      return {
        text,
        bounds: {
          x: x / page.width,
          y: y / page.height,
          width: width / page.width,
          height: height / page.height,
        },
        line: lines.indexOf(name),
      };
    });
});
