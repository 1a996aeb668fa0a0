/*
 * Cuts a part out of a screenshot that has a colour profile, once as it is and once scaled, and
 * checks the position, the size and the profile of the result.
 */
import { crc32, deflateSync } from 'node:zlib';
import { expect, test } from 'vitest';
import { makePicture, readPlace } from '../testing/pictures';
import { cropPng } from './crop-png';

/**
 * The signature has 8 bytes and the header chunk 25.
 */
const AFTER_HEADER = 33;

function chunk(name: string, content: Buffer): Buffer {
  const named = Buffer.concat([Buffer.from(name), content]);
  const frame = Buffer.alloc(4);
  const end = Buffer.alloc(4);
  // The length counts only the content, whereas the check sum also covers the name.
  frame.writeUInt32BE(content.length);
  end.writeUInt32BE(crc32(named));
  return Buffer.concat([frame, named, end]);
}

test('a part keeps the colour profile of the display, scaled or not', async () => {
  const png = await makePicture(300, 200);
  const profile = chunk('iCCP', Buffer.concat([Buffer.from('Display\0\0'), deflateSync(Buffer.alloc(300, 7))]));
  const screenshot = Buffer.concat([png.subarray(0, AFTER_HEADER), profile, png.subarray(AFTER_HEADER)]);
  const part = { x: 250, y: 30, width: 40, height: 60 };

  const cut = await cropPng(screenshot, part);
  expect(await readPlace(cut)).toEqual([250, 30]);
  const scaled = await cropPng(screenshot, part, { width: 80, height: 30 });
  expect([scaled.readUInt32BE(16), scaled.readUInt32BE(20)]).toEqual([80, 30]);
  for (const picture of [cut, scaled]) {
    expect(picture.subarray(AFTER_HEADER, AFTER_HEADER + profile.length)).toEqual(profile);
    // Two pieces mean that the name occurs once, so the profile isn't doubled.
    expect(picture.toString('latin1').split('iCCP')).toHaveLength(2);
  }
});
