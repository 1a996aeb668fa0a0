/*
 * Translates a metadata key into an ffprobe entry and returns the number that ffprobe finds for
 * the file.
 */
import { runCommand, runProgram } from '../run-program';

const ENTRIES: Record<string, string> = {
  kMDItemPixelWidth: 'stream=width',
  kMDItemPixelHeight: 'stream=height',
  kMDItemDurationSeconds: 'format=duration',
};

/** Only prints a single raw value: a video's width, height or duration. */
await runCommand(([raw, option, key = '', filePath, ...others]) => {
  if (raw !== '-raw' || option !== '-name' || !filePath || others.length > 0)
    throw new Error('usage: mdls -raw -name KEY FILE');
  const entry = ENTRIES[key];
  const args = [
    '-v',
    'error',
    '-select_streams',
    'v:0',
    '-show_entries',
    `${entry}`,
    '-of',
    'csv=p=0',
    `file:${filePath}`,
  ];
  // An unknown key gives NaN without starting ffprobe. Parsing also drops the line end, so
  // "1920\n" becomes "1920".
  const value = entry ? Number.parseFloat(String(runProgram('ffprobe', args))) : Number.NaN;
  return Number.isNaN(value) ? '(null)' : `${value}`;
});
