/*
 * Runs the phone's second copies of failed edits against a pretended app whose services are
 * replaced for each case. The scope given to openPhone decides whether copies can be read, and the
 * provided confirmation always answers false, so a confirm that passes shows that no copy was
 * expected. Removed request ids gather in one list that openPhone empties.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { provide, type Services } from '../../core/services';
import { beginState, state } from '../../core/state';
import { pretendHost } from '../../ui/page-under-test';
import type { ProductSaveJob } from '../queue/job';
import type { OfflineProductDraftScope } from '../services';
import { identityOf } from './context';
import { confirmQueuedProductDraft, discardQueuedProductDraftMirror, pendingProductDrafts } from './phone-copies';

const lease = JSON.parse('{"resource":{"id":"7"},"lease":{"user_id":"1"}}') as OfflineProductDraftScope;
const copies = [
  { barcode: '1', request_id: 'single-1', status: 'unknown', base: { name: 'YERBA' } },
  { barcode: '2', request_id: 'single-2', status: 'synced', base: { name: 'AZUCAR' } },
];
/**
 * By default an edit that belongs to the signed-in account 1 and database 7, and whose id and
 * barcode match the first copy.
 */
const job = (changes: object = {}): ProductSaveJob =>
  ({
    id: 'single-1',
    barcode: '1',
    identity: identityOf('1', '7'),
    mode: 'edit',
    progress: {},
    ...changes,
  }) as ProductSaveJob;
let removed: string[];

/** `scope` is null where this device may keep no copies. */
function openPhone(scope: OfflineProductDraftScope | null): void {
  removed = [];
  provide({
    offlineProductDraftReadScope: () => scope,
    offlineProductDrafts: () => copies as ReturnType<Services['offlineProductDrafts']>,
    removeOfflineProductDraft: (_scope, { request_id }) => removed.push(request_id),
    // The phone can't write it down just now.
    confirmFailedOnlineProductDraft: () => false,
    posProductMetadataCacheKey: () => '',
    usingChosenDatabaseBackup: () => false,
  });
}

beforeEach(() => {
  pretendHost('VarnoAndroid/3.0');
  window.VarnoAndroid = { searchProductBackupProductsPage: () => '' };
  // The state object is shared by the tests, so its fields are deleted in place before new ones
  // are begun; otherwise the account changed in the last test could leak into another.
  for (const field of Object.keys(state)) Reflect.deleteProperty(state, field);
  beginState({
    account: JSON.parse('{"id":"1"}'),
    databaseConnection: { mode: 'lan', label: '', reason: '', resource_id: '7' },
  });
});
afterEach(() => {
  delete window.VarnoAndroid;
});

test('a save that the database has ends where no copy of it can be left, and waits for a copy that is', () => {
  openPhone(null);
  const confirm = (changes?: object) => () => confirmQueuedProductDraft(job(changes));
  expect(confirm({ state: 'unknown', progress: { retryingUnknown: true } })).not.toThrow();
  // The mark in the job's own progress is enough to expect a copy, even with no scope to read it
  // from.
  expect(confirm({ progress: { legacy_mirror_expected: true } })).toThrow('草稿');
  openPhone(lease);
  expect(confirm()).toThrow('草稿');
  // A create has no such copy, so the phone isn't asked even though copies can be kept here.
  expect(confirm({ mode: 'create' })).not.toThrow();
});

test('who gives up a save gives up its copy, but nobody else’s', () => {
  openPhone(lease);
  // The identity is compared before copies are looked up, so another account's job throws and
  // removes nothing.
  expect(() => discardQueuedProductDraftMirror(job({ identity: identityOf('2', '7') }))).toThrow('账号或数据库已切换');
  // No copy has the request id single-3: that job passes quietly and removes nothing.
  for (const id of ['single-1', 'single-3']) discardQueuedProductDraftMirror(job({ id }));
  expect(removed).toEqual(['single-1']);
  openPhone(null);
  expect(() => discardQueuedProductDraftMirror(job())).not.toThrow();
});

test('lists the kept changes that need somebody, only to their own account', () => {
  openPhone(lease);
  expect(pendingProductDrafts()).toEqual({
    identity: identityOf('1', '7'),
    items: [{ request_id: 'single-1', barcode: '1', name: 'YERBA', status: 'unknown' }],
  });
  // The lease still names user 1 while account 2 is signed in, so the list comes back empty and
  // without an identity.
  state.account = JSON.parse('{"id":"2"}');
  expect(pendingProductDrafts()).toEqual({ identity: null, items: [] });
});
