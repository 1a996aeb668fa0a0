/*
 * Tests how source files are measured before an export: what counts towards the size limit, and
 * which missing files are tolerated.
 */
import { expect, test, vi } from 'vitest';
import { probeSourceFiles } from './fetch-source';

/** Simulates files whose names are their sizes in MiB. */
vi.stubGlobal('fetch', async (url: string, { method }: RequestInit) => {
  // Answers only HEAD requests, so a probe that tried to download a file would fail here.
  if (method !== 'HEAD' || url.endsWith('gone')) return new Response(null, { status: 404 });
  // "128a" gives 128 MiB, which is 2 ** 27 bytes. "sizeless" gives NaN and so a response with no
  // content-length.
  const size = Number.parseInt(url.split('/').at(-1)!, 10) * 2 ** 20;
  return new Response(null, { headers: Number.isNaN(size) ? {} : { 'content-length': String(size) } });
});

const toUrl = (name: string) => `lumarek-file:///${name}`;
/**
 * The blob URL is added to each probe to show that it is skipped; requesting its size would
 * reject.
 */
const probe = (...names: string[]) => probeSourceFiles([...names.map(toUrl), 'blob:a']);
const sizesOf = async (files: ReturnType<typeof probe>) => [...(await files).values()];

test('each file counts once towards the limit of a project, and nothing else counts', async () => {
  // Two files of 128 MiB exactly reach the limit of 256 MiB, which is allowed. Counting the
  // repeated one again would exceed it.
  expect(await sizesOf(probe('128a', '128b', '128a'))).toEqual([2 ** 27, 2 ** 27]);
  await expect(probe('200', '100')).rejects.toThrow('This project is too large for the renderer export fallback.');
  await expect(probe('gone')).rejects.toThrow('The file "/gone" is missing.');
  await expect(probe('sizeless')).rejects.toThrow('Unable to determine a filesystem export source size.');
});

test('an optional file may be missing, unless it is needed as well', async () => {
  const optional = ['gone', '200'].map(toUrl);
  expect(await sizesOf(probeSourceFiles([toUrl('1')], undefined, optional))).toEqual([2 ** 20, 200 * 2 ** 20]);
  await expect(probeSourceFiles([toUrl('100')], undefined, optional)).rejects.toThrow('too large');
  await expect(probeSourceFiles([toUrl('gone')], undefined, optional)).rejects.toThrow('missing');
});
