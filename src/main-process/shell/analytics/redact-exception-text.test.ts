import { expect, test } from 'vitest';
import { redactExceptionText } from './redact-exception-text';

const redact = (text: string) => redactExceptionText(text, Number.POSITIVE_INFINITY);

test.each([
  // Quoted secrets keep their quotes if the field's name is quoted.
  ['{"password": "a\\"b\nc", "user": "u"}', '{"password": "<redacted>", "user": "u"}'],
  [`{'api-key':'k'}`, `{'api-key':'<redacted>'}`],
  ['password="two words" next', 'password=<redacted> next'],
  // Secrets without quotes.
  ['apiKey=k1, ACCESS_TOKEN: k2; x', 'apiKey=<redacted>, ACCESS_TOKEN: <redacted>; x'],
  ['client_secret=abc x-refresh-token=def', 'client_secret=<redacted> x-refresh-token=<redacted>'],
  ['{"client_secret":"abc"}', '{"client_secret":"<redacted>"}'],
  ['nosecret=abc secretary: Ann', 'nosecret=abc secretary: Ann'],
  ['Authorization: Bearer ab.c-d=', 'Authorization: Bearer <redacted>'],
  ['authorization: Basic dXNlcjpwYXNz', 'authorization: Basic <redacted>'],
  ['sent bearer ab.c-d= twice', 'sent Bearer <redacted> twice'],
  ['Cookie: sid=a=b; theme=dark; id=7\nnext', 'Cookie: <redacted>\nnext'],
  ['cookie: sid=a; Bearer ab.c-d', 'cookie: <redacted> <redacted>'],
  // Web addresses.
  ['HTTP://u:p@host.io:80/a?b=c#d)', 'https://host.io/<redacted>)'],
  ['GET https://host.io/a?access_token=k&b=c failed', 'GET https://host.io/<redacted> failed'],
  ['https://host.io?key=k https://host.io#k', 'https://host.io/<redacted> https://host.io/<redacted>'],
  ['https://user:pa!ss@host.io', 'https://host.io/<redacted>'],
  ['http://localhost:3000 (https://host.io)', 'http://localhost:3000 (https://host.io)'],
  ['["https://a.io","https://b.io/file?signature=k"]', '["https://a.io","https://b.io/<redacted>'],
  // Local paths.
  ['at f (file:///Applications/My App.app/x.js)', 'at f (file://<local-path>)'],
  ['at g (/Users/ann/My Work/x.js:12:7)', 'at g (<local-path>:12:7)'],
  ['open C:\\Users\\ann, then\n/home/ann', 'open <local-path>\n<local-path>'],
  ['/users/ann', '/users/ann'],
  [
    "ENOENT: no such file, open '/Volumes/Clients/Ann's (final): 2/x.mp4'\nnext 'word'",
    "ENOENT: no such file, open '<local-path>'\nnext 'word'",
  ],
  ['"/opt/Film [1].mp4" can\'t be found: put it back', '"<local-path>" can\'t be found: put it back'],
  ['"file:///opt/a (b)/c" or "/"', '"<local-path>"'],
  ["Unexpected token '/' in 'x'", "Unexpected token '/' in 'x'"],
  ['EPERM: /Volumes/Clients/Film (1): new/x.mp4: refused', 'EPERM: <local-path>: refused'],
  [
    'at h (/Users/ann/Work (old)/x.js:12:7)\nat file:///opt/a (b)/c.js',
    'at h (<local-path>:12:7)\nat file://<local-path>',
  ],
  // People, and white space.
  ['ask ann+x@mail.host.io, or @ann or ann@', 'ask <email>, or @ann or ann@'],
  ['  a \t b\n\n  c  \n', 'a b\n\n c'],
])('%j becomes %j', (text, redacted) => {
  expect(redact(text)).toBe(redacted);
});

test('clips what redaction leaves, not what it gets', () => {
  expect(redactExceptionText(`${'x'.repeat(9)} password=abc`, 21)).toBe(`${'x'.repeat(9)} password=<r`);
});

test.each([
  ['encoded data', 'a'],
  ['an unclosed quote', `password="${'\\"'.repeat(9)}`],
  ['blanks', 'secret   \t   '],
  ['addresses', 'https://a.b@'],
  ['paths', '/Users/a ('],
  ['quoted paths', `"/'/x`],
])('takes time in proportion to the length: %s', (_case, piece) => {
  const text = piece.repeat(1_000_000 / piece.length);
  // Measures processor time, which doesn't depend on the machine's load.
  const start = process.cpuUsage();
  redact(text);
  expect(process.cpuUsage(start).user / 1000).toBeLessThan(1500);
});
