/*
 * Renders an SVG in several sizes and packs the PNGs into one ICNS file, the icon format of macOS.
 */
import { writeFileSync } from 'node:fs';
import sharp from 'sharp';

/** PNG entries of an ICNS file and their size in pixels. */
const ICON_SIZES = { ic11: 32, ic12: 64, ic07: 128, ic08: 256, ic13: 256, ic09: 512, ic14: 512, ic10: 1024 };

/**
 * The big-endian length counts the 8 bytes of the head too: 100 bytes of content give 108. The
 * file as a whole has the same form, so writeIcon also uses this for the outer `icns` block.
 */
function entry(type, content) {
  const head = Buffer.alloc(8);
  head.write(type);
  head.writeUInt32BE(head.length + content.length, 4);
  return Buffer.concat([head, content]);
}

export async function writeIcon(svgFile, icnsFile) {
  const entries = await Promise.all(
    Object.entries(ICON_SIZES).map(async ([type, size]) =>
      entry(type, await sharp(svgFile).resize(size).png().toBuffer()),
    ),
  );
  writeFileSync(icnsFile, entry('icns', Buffer.concat(entries)));
}
