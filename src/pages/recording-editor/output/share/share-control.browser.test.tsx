/*
 * Tests the share popover in a real browser page against a fake bridge. `open` renders the control
 * with a one-segment recording, and `submit` clicks Share and returns what the bridge was asked to
 * start. The tests change the bridge's answers, push job updates and dispatch `focus` or `online`
 * events to imitate the service and the library. They cover what a share sends, when the form
 * keeps or drops its values, and how late or outdated answers are treated.
 */
import { beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { ShareSummary } from '#contracts/sharing/share-library';
import type { BridgeAnswers } from '#page-services/testing/fake-page-bridge';
import { failed, inDays, sampleShare, sampleShareJob, succeeded } from '#shared/sharing/testing/sample-shares.ts';
import { Announcer } from '#ui-kit/layout/announcer.tsx';
import { createRecordingProject } from '../../document/recording-project';
import { createEditor } from '../../editor/editor';
import { watchExportFailures } from '../start/preparations';
import { CAPABLE_HELPER, installExportBridge } from '../testing/export-bridge';
import { ShareControl } from './share-control';

const sheet = page.getByRole('dialog', { name: 'Share video' });
/**
 * Without `exact`, "Share" would also match longer names such as "Close share panel" or "Open
 * shared video".
 */
const button = (name: string) => sheet.getByRole('button', { name, exact: true });
/**
 * The sheet has a button named Share as well, so this one is looked up in the header.
 */
const trigger = page.getByRole('banner').getByRole('button', { name: 'Share' });
/**
 * Returns a function, because the fake bridge takes its answers as functions.
 */
const listing = (shares: ShareSummary[]) => () => succeeded({ shares, nextCursor: null });

/**
 * Renders the control but leaves the popover closed, so a test can still change answers or the
 * editor before it clicks the trigger. `answers` replace the defaults, and `seconds` is the length
 * of the recording.
 */
async function open(answers: BridgeAnswers = {}, seconds = 60) {
  const bridge = installExportBridge({
    shareList: () => [],
    shareCapabilities: () => succeeded({ publishingEnabled: true }),
    libraryList: listing([]),
    shareStart: () => sampleShareJob('job'),
    ...answers,
  });
  const editor = createEditor({
    ...createRecordingProject(),
    projectId: 'project',
    projectName: 'Demo',
    videoSrc: 'blob:video',
    videoSources: ['blob:video'],
    videoSourcePaths: ['/tmp/a.mp4'],
    sourceVideoDimensions: { width: 3840, height: 2160 },
    videoSegments: [{ id: 'whole', startTime: 0, endTime: seconds }],
  });
  await render(
    <header style={{ marginLeft: 400 }}>
      <ShareControl editor={editor} />
      <span data-export-trigger />
      <Announcer />
    </header>,
  );
  async function submit() {
    // Some tests share several times. Counting the earlier calls makes the poll wait for the new
    // one instead of returning an old request.
    const count = bridge.callsOf('shareStart').length;
    await button('Share').click();
    await expect.poll(() => bridge.callsOf('shareStart')).toHaveLength(count + 1);
    return bridge.callsOf('shareStart').at(-1)![0];
  }
  return { bridge, editor, submit };
}

beforeEach(() => page.viewport(900, 800));

// The limit lies at 15 minutes. Exactly 900 s still gets 1080 lines, and one second more gets 720.
test.each([
  [900, 1080],
  [901, 720],
])('a 4K recording of %i seconds is shared at %ip', async (seconds, height) => {
  const { submit } = await open({}, seconds);
  await trigger.click();
  expect(await submit()).toMatchObject({
    intent: 'create',
    title: 'Demo',
    output: { durationMs: seconds * 1000, height },
  });
});

test('a share shows a trim that waits as the timeline does', async () => {
  const { editor, submit } = await open();
  const times = { draftStartTime: 0, draftEndTime: 20, baselineStartTime: 0, baselineEndTime: 60 };
  editor.selection.selectSegment('whole');
  // The trim is only in the view, while the segment in the document still ends at 60. The share
  // must last 20 s all the same.
  editor.setView({ pendingSegmentTrim: { segmentId: 'whole', side: 'end', ...times } });
  await trigger.click();
  expect(await submit()).toMatchObject({ output: { durationMs: 20_000 } });
});

test.each(['before', 'after'])('the editor hears of a share that fails %s its start is answered', async (time) => {
  // `bridge` is declared further down. That works because `fail` first runs when a share is
  // started, after `open` has returned.
  const fail = () =>
    bridge.push(
      'share:job-update',
      sampleShareJob('job', { stage: 'failed', error: { code: 'FORBIDDEN', message: 'No.' } }),
    );
  const { bridge, submit } = await open({
    shareStart: () => {
      // Here the update arrives before the page has received the job from `shareStart`, so it
      // can't yet know that this job is its own.
      if (time === 'before') fail();
      return sampleShareJob('job');
    },
  });
  // Created before the share is submitted, because in the first case the failure already happens
  // during `submit`.
  const findFailure = watchExportFailures();
  await trigger.click();
  await submit();
  if (time === 'after') fail();
  await expect.poll(findFailure).toMatchObject({ error: { message: 'No.' } });
});

test('the form follows what the library has done to the link meanwhile', async () => {
  const { bridge, submit } = await open({ libraryList: listing([sampleShare('link', { visibility: 'private' })]) });
  await trigger.click();
  await expect.element(button('Private')).toHaveAttribute('aria-pressed', 'true');
  bridge.answers.libraryList = listing([sampleShare('link')]);
  // The focus event makes the page ask for the library's list again, which now contains the link
  // as public.
  dispatchEvent(new Event('focus'));
  await expect.element(button('Public')).toHaveAttribute('aria-pressed', 'true');
  // No stored job contains the link's comments setting, so the user must choose one first.
  await expect.element(button('Share')).toBeDisabled();
  // This button belongs to the comments setting, as `commentsMode` below shows. The link itself is
  // disabled through the menu "More actions".
  await button('Disable').click();
  expect(await submit()).toMatchObject({
    ...{ commentsMode: 'disabled', intent: 'update', targetShareId: 'link', title: 'link', visibility: 'public' },
  });

  // The link has gone from the library and the job fails with `NOT_FOUND`. Starting over must then
  // create a new share instead of updating the missing one.
  bridge.answers.libraryList = listing([]);
  bridge.push(
    'share:job-update',
    sampleShareJob('job', { stage: 'failed', error: { code: 'NOT_FOUND', message: '' } }),
  );
  await expect.element(sheet).toHaveTextContent('This share no longer exists');
  await button('Start over').click();
  await button('Private').click();
  // Types the address without adding it to the list. The share must contain it nevertheless.
  await sheet.getByRole('textbox', { name: 'Add viewer email' }).fill('ada@example.org');
  expect(await submit()).toMatchObject({
    ...{ intent: 'create', targetShareId: null, visibility: 'private', allowedEmails: ['ada@example.org'] },
  });
});

// In both rows the period sent isn't shorter than the time left, so an update doesn't take days
// away from the link: 29.9 becomes 30, and 60 becomes 90.
test.each([
  [29.9, 30],
  [60, 90],
])('an update of a link with %d days left sends %i', async (daysLeft, expiryDays) => {
  const { submit } = await open({
    libraryList: listing([sampleShare('link', { expiresAt: inDays(daysLeft) })]),
    // With a stored job for the link, Share can be clicked at once. If the link were only listed,
    // the comments setting would have to be chosen first.
    shareList: () => [sampleShareJob('job', { stage: 'ready', shareId: 'link' })],
  });
  await trigger.click();
  expect(await submit()).toMatchObject({ intent: 'update', expiryDays });
});

test('the form keeps its values until a link is ready with them', async () => {
  const { bridge, submit } = await open();
  // A locator searches when it is used, so it can be created before the popover is open.
  const name = sheet.getByRole('textbox', { name: 'Video name' });
  await trigger.click();
  await button('Private').click();
  const viewer = sheet.getByRole('textbox', { name: 'Add viewer email' });
  // Mail programs copy addresses in angle brackets, with a comma behind them.
  await viewer.fill('<ada@example.org>,');
  await button('Add viewer').click();
  // The capital letter and the full stop at the end don't make this a new address. It must be
  // recognised as the one already in the list.
  await viewer.fill('Ada@example.org.');
  await button('Add viewer').click();
  await expect.element(page.getByRole('alert')).toHaveTextContent('This person already has access.');
  // This address isn't added with the button. It has to survive closing and reopening the panel,
  // and the share must contain it without the semicolon.
  await viewer.fill('grace@example.org ;');
  await name.fill('For Ada');
  await button('Close share panel').click();
  await trigger.click();
  const values = { title: 'For Ada', visibility: 'private', allowedEmails: ['ada@example.org', 'grace@example.org'] };
  expect(await submit()).toMatchObject(values);

  // After a failure, starting over cancels the job and brings back the form with its values, so
  // the next share sends the same ones.
  const failure = { stage: 'failed', error: { code: 'INTERNAL_ERROR', message: 'Cut off.' } } as const;
  bridge.push('share:job-update', sampleShareJob('job', failure));
  await button('Start over').click();
  expect(bridge.callsOf('shareCancel')).toEqual([['job']]);
  expect(await submit()).toMatchObject(values);

  // Once a link is ready, the values have served their purpose. Starting over now shows the
  // project's name and the public setting again.
  bridge.push('share:job-update', sampleShareJob('job', { stage: 'ready', shareId: 'link' }));
  await expect.element(page.getByRole('status')).toHaveTextContent('The video is shared. Its link is ready.');
  await button('Start over').click();
  await expect.element(name).toHaveValue('Demo');
  await expect.element(button('Public')).toHaveAttribute('aria-pressed', 'true');
});

test('the form stays as it is when its video is saved as another project, and not for another video', async () => {
  const { editor } = await open();
  const showAs = async (projectId: string) => {
    editor.edit((document) => ({ ...document, projectId }));
    // The change of id closes the sheet. The click has to wait for that, because the trigger would
    // otherwise be used while the old sheet is still there.
    await expect.element(sheet).not.toBeInTheDocument();
    await trigger.click();
  };
  await trigger.click();
  await button('Private').click();
  await sheet.getByRole('textbox', { name: 'Add viewer email' }).fill('ada@example.org');
  await button('Add viewer').click();
  // Only the project's id changes here, as after saving a copy. The choices and the added viewer
  // must remain.
  await showAs('copy');
  await expect.element(button('Private')).toHaveAttribute('aria-pressed', 'true');
  await expect.element(sheet).toHaveTextContent('ada@example.org');
  // A higher `loadGeneration` stands for another video being loaded. Together with the new id it
  // must give a fresh form.
  editor.setView({ loadGeneration: editor.getView().loadGeneration + 1 });
  await showAs('other');
  await expect.element(button('Public')).toHaveAttribute('aria-pressed', 'true');
});

test('a link without comments stays so when its video is updated', async () => {
  const published = { stage: 'ready', shareId: 'link', commentsMode: 'disabled' } as const;
  const { submit } = await open({
    libraryList: listing([sampleShare('link')]),
    // The stored job is the source of the comments setting here, since the listed link doesn't set
    // one. The update must send it unchanged.
    shareList: () => [sampleShareJob('job', published)],
  });
  await trigger.click();
  expect(await submit()).toMatchObject({ intent: 'update', commentsMode: 'disabled' });
});

/** Returns an answer to `libraryList` that waits for the test. */
function listingLate() {
  const { promise, resolve } = Promise.withResolvers<ShareSummary[]>();
  // All calls of `libraryList` wait for the same promise, so one `answer` settles each of them,
  // and calls made later get that list too.
  return { libraryList: async () => listing(await promise)(), answer: resolve };
}

test('a form that was opened before the link is known still begins with its name, but for what was typed', async () => {
  const { libraryList, answer } = listingLate();
  const published = { stage: 'ready', shareId: 'link', commentsMode: 'disabled' } as const;
  const { submit } = await open({ libraryList, shareList: () => [sampleShareJob('job', published)] });
  await trigger.click();
  const name = sheet.getByRole('textbox', { name: 'Video name' });
  // Until the list arrives, the form shows the project's name. The link's title replaces it
  // afterwards because nothing has been typed.
  await expect.element(name).toHaveValue('Demo');
  answer([sampleShare('link', { title: 'Launch' })]);
  await expect.element(name).toHaveValue('Launch');
  // An emptied field counts as typed. If it were treated as untouched, "Launch" would come back
  // while the user is writing a new name.
  await name.fill('');
  await expect.element(name).toHaveValue('');
  await name.fill('Mine');
  expect(await submit()).toMatchObject({ intent: 'update', title: 'Mine', commentsMode: 'disabled' });
});

test('a video that was to be private does not replace that of a public link, which was found later', async () => {
  const { libraryList, answer } = listingLate();
  const { submit } = await open({ libraryList });
  await trigger.click();
  await button('Private').click();
  answer([sampleShare('link', { title: 'Launch' })]);
  await expect.element(button('Private')).toHaveAttribute('aria-pressed', 'true');
  // The list arrives after Private was chosen. An update would put a private video behind a public
  // link, so a new share with the project's own name is expected.
  expect(await submit()).toMatchObject({ intent: 'create', title: 'Demo', visibility: 'private' });
});

test('an update sends the newest name of the link, also before the service has answered again', async () => {
  // Gives each started job its own id. `publish` reports on the job that was started last.
  let jobCount = 0;
  const { bridge, submit } = await open({
    libraryList: listing([sampleShare('link', { title: 'First' })]),
    shareList: () => [sampleShareJob('earlier', { stage: 'ready', shareId: 'link' })],
    shareStart: ({ title }) => sampleShareJob(`job ${++jobCount}`, { title }),
  });
  const publish = (title: string) =>
    bridge.push('share:job-update', sampleShareJob(`job ${jobCount}`, { stage: 'ready', shareId: 'link', title }));
  async function updateAtOnce() {
    // This list never arrives, so the update can only send what the page already knows about the
    // link.
    bridge.answers.libraryList = () => new Promise(() => {});
    await button('More actions').click();
    await page.getByRole('menuitem', { name: 'Update' }).click();
    return submit();
  }
  await trigger.click();
  await sheet.getByRole('textbox', { name: 'Video name' }).fill('Second');
  await submit();
  // Checks the link before it has its new name, and gets the answer afterwards.
  const { libraryList, answer } = listingLate();
  bridge.answers.libraryList = libraryList;
  // The order matters here: the list is requested first, then the job publishes "Second", and only
  // then does the list answer with "First". The outdated answer must not win.
  dispatchEvent(new Event('focus'));
  publish('Second');
  answer([sampleShare('link', { title: 'First' })]);
  expect(await updateAtOnce()).toMatchObject({ intent: 'update', title: 'Second' });

  publish('Second');
  // Simulates changes in the library.
  const changes = { title: 'Third', visibility: 'private', expiresAt: inDays(60) } as const;
  // A list that is requested after the job has finished is newer, so its title and visibility must
  // replace those of the job. The 60 days left are sent as 90.
  bridge.answers.libraryList = listing([sampleShare('link', changes)]);
  dispatchEvent(new Event('focus'));
  expect(await updateAtOnce()).toMatchObject({ title: 'Third', visibility: 'private', expiryDays: 90 });
});

test('an editor that opened offline shares once the network is back, and says why it can’t without the helper', async () => {
  const { bridge } = await open({
    shareCapabilities: () => failed('NETWORK_ERROR'),
    exportGetCapabilities: () => ({ ...CAPABLE_HELPER, available: false, reason: 'helper_missing' }),
  });
  await expect.element(trigger).toBeDisabled();
  // The first request for the capabilities failed, which disabled the trigger. The `online` event
  // makes the page ask again.
  bridge.answers.shareCapabilities = () => succeeded({ publishingEnabled: true });
  dispatchEvent(new Event('online'));
  await trigger.click();
  // Clicks directly instead of calling `submit`, which would wait for a `shareStart` that doesn't
  // come without the helper.
  await button('Share').click();
  await expect
    .element(page.getByRole('alert'))
    .toHaveTextContent('requires the native export helper (helper_missing).');
  expect(bridge.callsOf('exportWriteManifest')).toEqual([]);
});

test('a running job of the project is followed to its link, which a failed Disable leaves in place', async () => {
  const { bridge } = await open({
    // The first job belongs to another project and must be passed over, although it comes first in
    // the list.
    shareList: () => [
      sampleShareJob('other', { sourceProjectId: 'other' }),
      sampleShareJob('job', { exportProgress: 0.5 }),
    ],
    libraryRevoke: () => failed('NETWORK_ERROR'),
  });
  await trigger.click();
  // An export at 0.5 is shown as 35 % below, so the bar stands for more than the export alone.
  await expect.element(sheet).toHaveTextContent('Sharing...');
  // Half of the export was done before the popover opened, so the time left can't be estimated yet.
  await expect.element(sheet).toHaveTextContent(/35%$/);
  const link = { shareId: 'link', publicUrl: 'https://share.example/v/abc' };
  bridge.answers.libraryList = listing([sampleShare('link')]);
  bridge.push('share:job-update', sampleShareJob('job', { stage: 'ready', ...link }));
  await expect.element(sheet).toHaveTextContent('share.example/v/abc');
  await button('More actions').click();
  await page.getByRole('menuitem', { name: 'Disable' }).click();
  // The menu item has only opened the confirmation. This click confirms it, and the answer to
  // `libraryRevoke` then makes it fail.
  await page.getByRole('button', { name: 'Disable' }).click();
  await expect.element(page.getByRole('alertdialog')).toHaveTextContent("Couldn't reach the network.");
  // Escape must still close the dialog after its focused button was disabled for a moment.
  await userEvent.keyboard('{Escape}');
  await expect.element(page.getByRole('alertdialog')).not.toBeInTheDocument();
  await expect.element(button('Open shared video')).toBeVisible();
});

test('a share that the library retries is shown in place of the form, so that no second one runs beside it', async () => {
  const failure = { stage: 'failed', retryable: true, error: { code: 'INTERNAL_ERROR', message: 'Cut off.' } } as const;
  const { bridge, submit } = await open({ libraryList: listing([sampleShare('link')]) });
  await trigger.click();
  // Chooses the comments setting. The link has no stored job here, so Share stays disabled until a
  // choice is made.
  await button('Enable').click();
  await submit();
  bridge.push('share:job-update', sampleShareJob('job', failure));
  await button('Start over').click();
  await expect.element(button('Share')).toBeVisible();
  // The same job goes on although the user has already returned to the form. The popover must
  // follow it, or a second share could be started beside it.
  bridge.push('share:job-update', sampleShareJob('job', { stage: 'uploading' }));
  await expect.element(sheet).toHaveTextContent('Sharing...');
});

test('a link that was deleted in the library is offered no longer, and one that is just ready stays', async () => {
  const link = { stage: 'ready', shareId: 'link', publicUrl: 'https://share.example/v/abc' } as const;
  const { bridge, submit } = await open();
  await trigger.click();
  await submit();
  let answer = () => {};
  // Holds the answer back, so that the request is sent before the link is ready and answered after
  // it.
  bridge.answers.libraryList = () =>
    new Promise((resolve) => {
      answer = () => resolve(listing([])());
    });
  dispatchEvent(new Event('focus'));
  bridge.push('share:job-update', sampleShareJob('job', link));
  await expect.element(sheet).toHaveTextContent('share.example/v/abc');
  answer();
  // Gives the late answer time to take effect. The sheet shows the link already, so without this
  // pause the next check would pass before the page had handled the empty list.
  await new Promise((resolve) => setTimeout(resolve));
  await expect.element(sheet).toHaveTextContent('share.example/v/abc');
  bridge.answers.libraryList = listing([]);
  // This request is made after the link was ready. Its empty answer therefore does mean that the
  // link is gone.
  dispatchEvent(new Event('focus'));
  await expect.element(sheet).not.toHaveTextContent('share.example/v/abc');
  expect(await submit()).toMatchObject({ intent: 'create' });
});

test.each([
  ['goes on', true],
  ['still tells that it has failed', false],
])('a share %s when its project is saved as another one while it is prepared', async (_name, available) => {
  // Keeps the share in its preparation until the test calls it. The row decides whether the helper
  // is available then.
  let goOn = () => {};
  const { bridge, editor } = await open({
    exportGetCapabilities: () =>
      new Promise((resolve) => {
        goOn = () => resolve({ ...CAPABLE_HELPER, available });
      }),
  });
  await trigger.click();
  await button('Share').click();
  // Until the capabilities are requested, `goOn` is still the empty function and calling it would
  // release nothing.
  await expect.poll(() => bridge.callsOf('exportGetCapabilities')).toHaveLength(1);
  // The choices must be disabled while a share is being prepared. The form would show a new choice, but the link
  // wouldn't get it.
  for (const choice of ['Private', 'Disable']) await expect.element(button(choice)).toBeDisabled();
  editor.edit((document) => ({ ...document, projectId: 'other' }));
  await expect.element(sheet).not.toBeInTheDocument();
  goOn();
  // The share keeps the id that the project had at the click, not "other". Without the helper no
  // job is started, and the closed sheet can't show the failure, so the editor's error must tell
  // it.
  const [started, error] = available ? [{ sourceProjectId: 'project' }] : [undefined, "Can't share this project"];
  await expect
    .poll(() => [bridge.callsOf('shareStart')[0]?.[0], editor.getView().error?.title])
    .toEqual([started && expect.objectContaining(started), error]);
});
