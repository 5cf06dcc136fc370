/*
 * Checks what the phone app shows from its product copy: which fields a lease lets through, how
 * saved products and full details take precedence, and when the copy is closed or rejected. A test
 * phone stands in for the native bridge, and the services are replaced by small functions whose
 * answers each test changes before it reads again.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { openScriptedPage } from '../../core/requests-under-test';
import { provide, services } from '../../core/services';
import { pretendHost } from '../../ui/page-under-test';
import { createAndroidCatalogWrites } from '../fresh-matches/saved-products';
import { TestPhone } from '../phone-under-test';
import { startPhoneCopy } from './start';

/**
 * Holds shelf, stock and cost fields together, so one record shows what each permission adds.
 */
const product = {
  barcode: '101',
  name: 'YERBA',
  retail_price: 5450,
  stock: 12,
  safe_stock: 3,
  cost_price: 3900,
  after_tax_price: 4719,
  profit_percent: 15,
  suggested_retail_price: 5430,
};
/**
 * What remains of the product with view_products alone.
 */
const shown = { barcode: '101', name: 'YERBA', retail_price: 5450 };

let phone: TestPhone;
let permissions: string[];

/** The phone app without its database, working from a copy of one product. */
beforeEach(() => {
  pretendHost('VarnoAndroid/1.0.0');
  phone = new TestPhone([product]);
  window.VarnoAndroid = phone;
  permissions = ['view_products'];
  openScriptedPage();
  startPhoneCopy();
  // The copy counts as in use and preview is off, so reads succeed here without the preview
  // option.
  provide({
    usingChosenDatabaseBackup: () => true,
    canPreviewAndroidCatalogBackup: () => false,
    // Reads the permissions variable at each call, so a test can change the rights after startup.
    // Without a resource there is no lease either.
    activeOfflineAuthorizationLease: (_user, resource) =>
      resource && { ...JSON.parse('{"user_id":"1","resource_id":"7"}'), permissions },
  });
});
afterEach(() => {
  vi.unstubAllGlobals();
  delete window.VarnoAndroid;
  pretendHost();
});

const read = () => services.readOfflineProductBackup('101');
/**
 * A closed copy gives null, which the optional access turns into undefined; hence the two
 * different expectations for no rights.
 */
const search = () => services.searchOfflineProductBackup('yerba')?.items;

test.each([
  ['nothing', [], null],
  ['what stands on the shelf', ['view_products'], shown],
  ['the stock too', ['view_products', 'view_stock'], { ...shown, stock: 12, safe_stock: 3 }],
  ['everything', ['view_products', 'view_stock', 'view_cost'], product],
])('a device is shown %s, as its lease permits', (_name, granted, permitted) => {
  permissions = granted;
  // With no permissions the expected value is null itself, since the copy isn't opened at all.
  expect(read()).toEqual(permitted && { ...permitted, offline_details_complete: false });
  expect(search()).toEqual(permitted ? [permitted] : undefined);
});

test('a product with all its details comes before the plain one, and loses the same fields', () => {
  Object.assign(phone, {
    readProductBackupDetails: (_resource: string, barcode: string) =>
      JSON.stringify(barcode === '101' ? { ...product, note: '新', found: 1 } : { found: 0 }),
  });
  // The marker found belongs to the bridge's reply and must not appear in the product.
  expect(read()).toEqual({ ...shown, note: '新', offline_details_complete: true });
  // For 102 the details reply has found 0, so the plain record is used and marked incomplete. 103
  // is in neither place and gives null.
  phone.products.set('102', { barcode: '102' });
  expect(services.readOfflineProductBackup('102')).toEqual({ barcode: '102', offline_details_complete: false });
  expect(services.readOfflineProductBackup('103')).toBeNull();
});

test('a product saved here since shows as it was saved, with what the lease permits', () => {
  const writes = createAndroidCatalogWrites();
  // The reader looks for the saved products on the window, so the stub has to be there before the
  // first read.
  vi.stubGlobal('VarnoAndroidCatalogWrites', writes);
  provide({ androidCatalogScope: () => 'scope' });
  phone.products.set('101', { ...product, updated_at: '2026-09-07T12:00:00Z' });
  // Saved an hour after the copied record, with a cost price that this lease withholds.
  const saved = { updated_at: '2026-09-07T13:00:00Z', cost_price: 4000, retail_price: 5900 };
  writes.remember('scope', { barcode: '101', ...saved });
  // The copy has no 102, so this product can come only from what was saved.
  writes.remember('scope', { barcode: '102', ...saved });
  expect(read()).toMatchObject({ name: 'YERBA', retail_price: 5900 });
  // The saved cost of 4000 is merged in first and then filtered out, like a copied one.
  expect(read()).not.toHaveProperty('cost_price');
  expect(services.readOfflineProductBackup('102')).toMatchObject({ barcode: '102', retail_price: 5900 });
  expect(services.readOfflineProductBackup('103')).toBeNull();
  // Now the copied record is an hour newer than the saved one, so its price of 5450 wins over
  // 5900.
  phone.products.set('101', { ...product, updated_at: '2026-09-07T14:00:00Z' });
  expect(read()).toMatchObject({ retail_price: 5450 });
});

test('the copy is read only while it is in use, or may be shown until the products of the database have come', () => {
  provide({ usingChosenDatabaseBackup: () => false });
  expect(read()).toBeNull();
  provide({ canPreviewAndroidCatalogBackup: () => true });
  // Permission to preview isn't enough: the caller must ask for it too, as the next line does.
  expect(read()).toBeNull();
  expect(services.readOfflineProductBackup('101', { preview: true })).toMatchObject(shown);
});

test('another account, whose access was withdrawn, has no copy here', () => {
  const database = services.selectedDatabaseResource();
  provide({
    // Both values matter, because an owner keeps the copy whatever the access status says.
    selectedDatabaseResource: () => database && { ...database, is_owner: false, access_status: 'revoked' },
  });
  expect(services.androidProductBackupResource()).toBeNull();
  expect(read()).toBeNull();
});

test.each([
  ['is not whole', { complete: false }],
  ['holds fewer products than it says', { item_count: 2 }],
  ['holds fewer complete products than it says', { complete_item_count: 2 }],
])('a copy that %s is not trusted', (_name, status) => {
  // The first call shows that the copy passes before one value of its status is changed.
  expect(services.verifiedAndroidBackupStatus({ id: '7' })).toMatchObject({ item_count: 1 });
  Object.assign(phone.status, status);
  expect(() => services.verifiedAndroidBackupStatus({ id: '7' })).toThrow('商品备份');
});

test('the phone counts its copy once for each state of it', () => {
  const count = vi.spyOn(phone, 'getProductBackupDiagnostics');
  // Four checks meet two states, 41 and 42, hence two counts. The last reply is kept in the module
  // and outlives a test, so a state already counted would not be counted again.
  for (const snapshot of [41, 41, 41, 42]) {
    phone.status.snapshot_id = snapshot;
    services.verifiedAndroidBackupStatus({ id: '7' });
  }
  expect(count).toHaveBeenCalledTimes(2);
});
