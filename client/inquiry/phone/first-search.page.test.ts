import { afterAll, expect, it } from 'vitest';
import { state } from '../../core/state';
import { element } from '../../ui/page-under-test';
import { search } from '../inquiry-under-test';
import { openPhoneInquiry } from './phone-under-test';

afterAll(() => {
  delete window.VarnoAndroid;
});

it('who searches before the phone has its products waits for them, and isn’t asked what he looks for', async () => {
  // The connection is checked under the search, which ends without an answer.
  openPhoneInquiry({ androidCatalogAvailable: () => false, searchAndroidCatalog: async () => false });
  state.databaseDetectionPending = true;
  await search('leche', 'keyword');
  expect(element('#marketSearchBody').textContent).toContain('正在查找本店商品…');
});
