/*
 * Drives a search by barcode through the registered services while the phone's copy stands in for
 * the database, and checks which product is opened and what the user is told. Before each test the
 * page and a phone holding one product are built anew, the start functions run, and stubs are
 * provided for the services around the search. A test then changes the phone, the permissions or
 * one service, and scans.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { openScriptedPage } from '../../core/requests-under-test';
import { provide, services } from '../../core/services';
import { pretendHost } from '../../ui/page-under-test';
import { startPhoneCopy } from '../phone-copy/start';
import { TestPhone } from '../phone-under-test';
import { startFreshMatches } from './start';

let phone: TestPhone;
let permissions: string[];
const showProduct = vi.fn(() => true);
/**
 * Takes the titles of one message service and the texts of another, so a single list of calls
 * shows all that was told.
 */
const tell = vi.fn();

/** The phone app without its database, working from its copy. */
beforeEach(() => {
  pretendHost('VarnoAndroid/1.0.0');
  phone = new TestPhone([{ barcode: '101', name: 'YERBA' }]);
  window.VarnoAndroid = phone;
  permissions = ['view_products'];
  openScriptedPage();
  startPhoneCopy();
  startFreshMatches();
  provide({
    usingChosenDatabaseBackup: () => true,
    androidCatalogScope: () => 'scope',
    androidCatalogAvailable: () => false,
    applyInquirySimilarQuery: () => false,
    openWaitingSave: async () => false,
    openWaitingCreation: async (barcode) => barcode === '888',
    tryOpenOfflinePosProductDraft: async (barcode) => barcode === '7',
    showOfflineNewProductPrompt: async () => {},
    showOfflineProductBackup: showProduct,
    showInquiryMessage: (_kind, title) => tell(title),
    showOfflineProductSearchMessage: tell,
    // Spreads the present permissions at each call, so a test can still take one away after the
    // start.
    activeOfflineAuthorizationLease: (_user, resource) =>
      resource && { ...JSON.parse('{"user_id":"1","resource_id":"7"}'), permissions },
  });
});
afterEach(() => {
  // Clears the calls alone: showProduct is shared by the tests and must go on answering true.
  vi.clearAllMocks();
  delete window.VarnoAndroid;
  pretendHost();
});

const scan = (query: string) => services.searchAndroidProductBackup({ mode: 'barcode', query });

// The code 0 101 loses its space, finds nothing as 0101, and is opened as 101 once the leading
// zeros are gone. 7 and 888 are taken by the stubs for a draft and a waiting creation, so no
// product of the copy is shown. Even 555 answers true: not found is an answer too.
test.each([
  ['101', 1, []],
  ['0 101', 1, []],
  ['7', 0, []],
  ['888', 0, []],
  ['555', 0, ['手机备份里没有条码 555']],
])('without the database the code %s is looked up in the copy', async (code, shown, told) => {
  expect(await scan(code)).toBe(true);
  expect(showProduct).toHaveBeenCalledTimes(shown);
  expect(tell.mock.calls.flat()).toEqual(told);
});

test.each([
  ['is not whole', () => Object.assign(phone.status, { complete: false })],
  ['is closed to this device', () => permissions.pop()],
  ['belongs to another database', () => provide({ selectedDatabaseResource: () => null })],
])('a copy that %s answers nothing, and says why', async (_name, change) => {
  change();
  expect(await scan('101')).toBe(false);
  expect(showProduct).not.toHaveBeenCalled();
  expect(tell).toHaveBeenCalledWith(expect.stringContaining('不能用手机备份查询'));
});
