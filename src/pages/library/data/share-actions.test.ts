/*
 * Tests how loading a further page of shares and reloading the first page affect each other. Both
 * tests expect the newer share followed by the older one, whichever request is answered first.
 */
import { expect, test } from 'vitest';
import { createStore } from '#page-services/store';
import { installFakePageBridge } from '#page-services/testing/fake-page-bridge';
import { sampleShare, succeeded } from '#shared/sharing/testing/sample-shares.ts';
import { INITIAL_LIBRARY_STATE } from './library-state';
import { createShareActions } from './share-actions';

/** The service has two pages of one share each. */
function setUp() {
  const bridge = installFakePageBridge({
    // Without a cursor, the answer is 'new' and the cursor '1'. With that cursor, it is 'old' and
    // no further page.
    libraryList: ({ cursor }) =>
      succeeded({ shares: [sampleShare(cursor ? 'old' : 'new')], nextCursor: cursor ? null : '1' }),
  });
  const store = createStore(INITIAL_LIBRARY_STATE);
  return { bridge, store, shares: createShareActions(store) };
}

test('a page that is asked for during a reload follows it', async () => {
  const { shares, store } = setUp();
  await shares.reload();
  void shares.reload();
  await shares.loadMore();
  expect(store.getState().shares?.map(({ id }) => id)).toEqual(['new', 'old']);
});

test('a page that reloads overtake is loaded after them', async () => {
  const { bridge, shares, store } = setUp();
  await shares.reload();
  const answer = bridge.answers.libraryList!;
  let goOn = () => {};
  const delay = new Promise<void>((resolve) => {
    goOn = resolve;
  });
  bridge.answers.libraryList = (query) => delay.then(() => answer(query));
  const loading = shares.loadMore();
  // The second call is the one for the next page. Waiting for it ensures that `loadMore` has noted
  // the reload count, 1, before two reloads raise it to 3 and make it start again.
  await expect.poll(() => bridge.callsOf('libraryList')).toHaveLength(2);
  for (let count = 0; count < 2; count++) void shares.reload();
  goOn();
  await loading;
  expect(store.getState().shares?.map(({ id }) => id)).toEqual(['new', 'old']);
});
