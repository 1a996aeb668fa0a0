/*
 * Runs the parser on one document twice, with line feeds and with carriage returns added, and
 * expects the same two sections both times.
 */
import { expect, test } from 'vitest';
import { parseThirdPartyNotices } from './parse-third-party-notices';

/**
 * The text before the first heading and the untitled section must disappear. The inserted space
 * keeps that heading matching, since the parser splits on two hashes plus a space.
 */
const DOCUMENT = `# Notices

Source: https://ignored.example

## Inter

The typeface
of the interface.

### Changes

License text: https://fonts.example/licence
License:OFL-1.1
Source: https://fonts.example
Source: https://second.example

##${' '}
Without a title.

## Bare
Says ## nothing
License: MIT
`;

test.each([
  ['line feeds', DOCUMENT],
  ['carriage returns too', DOCUMENT.replaceAll('\n', '\r\n')],
])('a document with %s', (_, text) => {
  expect(parseThirdPartyNotices(text)).toEqual([
    {
      title: 'Inter',
      description: ['The typeface of the interface.', '### Changes'],
      source: 'https://fonts.example',
      license: 'OFL-1.1',
      licenseText: 'https://fonts.example/licence',
    },
    { title: 'Bare', description: ['Says ## nothing License: MIT'], license: 'MIT' },
  ]);
});
