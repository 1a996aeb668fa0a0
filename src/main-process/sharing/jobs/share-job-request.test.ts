/*
 * Checks how a request from a page is accepted or refused, using a real temporary folder with a
 * small manifest file in it. One valid request serves as the base, and the cases override single
 * fields of it. The first test looks at the cleaned result, the table at the message of each
 * refusal.
 */
import { writeFileSync } from 'node:fs';
import path from 'node:path';
import { expect, test } from 'vitest';
import { sharedTemporaryFolder } from '../../testing/temporary-folder';
import { assertStartShareJobRequest } from './share-job-request';

const manifestRoot = sharedTemporaryFolder();
const manifestPath = path.join(manifestRoot, 'manifest.json');
writeFileSync(manifestPath, '{}');

const output = { durationMs: 1000, width: 1280, height: 720 };
/**
 * The changes come last and replace whole top-level fields, so a case that alters only the width
 * has to spread `output` itself.
 */
const check = (changes: object) =>
  assertStartShareJobRequest(
    {
      ...{ sourceProjectId: 'project', intent: 'create', title: 'Demo', expiryDays: 30, commentsMode: 'enabled' },
      ...{ exportFingerprint: 'abc', manifestPath, assetManifest: { schemaVersion: 1, entries: [] }, output },
      croppedSize: null,
      ...changes,
    },
    { manifestRoot, tempAssetRoot: manifestRoot },
  );

test('a request is tidied, and brings nothing into the stored job that a page has added', async () => {
  const title = 'x'.repeat(120);
  const allowedEmails = [' Grace@Example.org ', 'alan@mail.example.org', 'grace@example.org'];
  // The title has 122 characters with its spaces and passes, so the limit of 120 counts the
  // trimmed text. The first and third emails become equal once tidied, and the first one's place
  // is kept.
  const request = await check({ title: ` ${title} `, allowedEmails, authorizationId: 'forged' });
  expect(request).toMatchObject({
    title,
    targetShareId: null,
    visibility: 'public',
    allowedEmails: ['grace@example.org', 'alan@mail.example.org'],
  });
  // Needs its own check, because `toMatchObject` ignores additional properties.
  expect(request).not.toHaveProperty('authorizationId');
});

test.each([
  [{ intent: 'update' }, 'targetShareId must be a non-empty string.'],
  [{ targetShareId: '' }, 'targetShareId must not be set when intent is "create".'],
  [{ visibility: 'Private' }, 'visibility must be "public" or "private".'],
  [
    { intent: 'update', targetShareId: 'share', allowedEmails: ['grace@example.org'] },
    'Access changes must use the share access controls, not Update link.',
  ],
  [{ allowedEmails: Array(101).fill('grace@example.org') }, 'allowedEmails must contain at most 100 emails.'],
  [{ allowedEmails: ['grace@example'] }, 'allowedEmails must contain valid emails.'],
  [{ manifestPath: 'manifest.json' }, 'manifestPath must be an absolute path.'],
  [{ manifestPath: `${manifestRoot}/../manifest.json` }, 'manifestPath is outside its required root.'],
  [{ title: ' ' }, 'title must be a non-empty string.'],
  [{ title: 'x'.repeat(121) }, 'title must be at most 120 characters.'],
  [{ expiryDays: 60 }, 'expiryDays must be 30 or 90.'],
  [{ output: { ...output, width: 0 } }, 'output.width must be a positive number.'],
  [{ croppedSize: undefined }, 'croppedSize.width must be a positive number.'],
])('bad request %# is refused', async (changes, message) => {
  // The checked function is async, so even its immediate errors arrive as rejections.
  await expect(check(changes)).rejects.toThrow(message);
});
