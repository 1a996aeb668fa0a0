import { expect, test } from 'vitest';
import { createStore } from '#page-services/store';
import { installFakePageBridge } from '#page-services/testing/fake-page-bridge';
import { sampleShare, succeeded } from '#shared/sharing/testing/sample-shares.ts';
import { INITIAL_LIBRARY_STATE } from './library-state';
import { createShareActions } from './share-actions';

test('a page that is asked for during a reload follows it', async () => {
  installFakePageBridge({
    libraryList: ({ cursor }) =>
      succeeded({ shares: [sampleShare(cursor ? 'old' : 'new')], nextCursor: cursor ? null : '1' }),
  });
  const store = createStore(INITIAL_LIBRARY_STATE);
  const shares = createShareActions(store);
  await shares.reload();
  void shares.reload();
  await shares.loadMore();
  expect(store.getState().shares?.map(({ id }) => id)).toEqual(['new', 'old']);
});
