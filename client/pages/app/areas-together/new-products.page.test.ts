/*
 * Creates products in the editor while the desktop has only its backup, and checks that they wait
 * on the device, come back as typed and never double a known barcode. createProduct fills and
 * saves the form; the tests then ask for the code again through the services. The page's services
 * read scopeKey and lists when they are called, so a test changes the user or the categories by
 * assigning these variables.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { PosProductMetadata } from '../../../../contract/editor';
import { provide, services } from '../../../core/services';
import { state } from '../../../core/state';
import { metadata } from '../../../editor/form-under-test';
import { start } from '../../../saving/new-products/start';
import type { OfflineNewProductScope } from '../../../saving/services';
import { barcode, dialog, field, need, openEditorPage, save, snapshot, status, type } from './editor-under-test';

let said: string[];
let scopeKey: string;
let lists: PosProductMetadata;
let users = 0;

/** The desktop works from its backup, in which there are two products. */
beforeEach(async () => {
  // A new user for each test: products that an earlier test kept belong to another key and aren't
  // found.
  users += 1;
  scopeKey = `user ${users}`;
  // A deep copy, because a test writes another snapshot into it and the shared metadata must stay
  // as it is.
  lists = JSON.parse(JSON.stringify({ ...metadata, category_snapshot: snapshot }));
  ({ said } = openEditorPage({
    usingChosenDatabaseBackup: () => true,
    databaseBackupReadOnly: () => true,
    canCreateProductInSelectedDatabase: () => false,
    offlineNewProductMetadata: () => lists,
    hideNotice: () => {},
  }));
  provide({ offlineNewProductScope: () => ({ key: scopeKey, android: false }) as OfflineNewProductScope });
  start();
  // The codes that the backup knows. The second begins with zeros, for the tests that look it up
  // with fewer of them.
  state.marketAllRows = [{ barcode: '7790000000024' }, { barcode: '0012345678' }];
  state.marketFullReady = true;
});

const supplier = () => need<HTMLInputElement>('#posEditorSupplierSearch');
const net = () => need<HTMLInputElement>('#posNetQuantity');
const unit = () => need<HTMLSelectElement>('#posNetUnit');

async function createProduct(): Promise<void> {
  await services.openNewPosProduct(barcode);
  type('name', 'galletitas');
  type('specification', '500');
  type('unit_code', metadata.units[0]?.name ?? '');
  // The unit was typed by its name, and is resolved here before the save reads the form.
  services.resolvePosUnitInput(field('unit_code'));
  field('category_code').value = '02';
  type('retail_price', '1890');
  supplier().value = 'DON ZENÓN';
  net().value = '450';
  unit().value = 'g';
  await save();
}

test('a product that was created without the database comes back as it was typed, to its user alone', async () => {
  await createProduct();
  expect([dialog().open, said.at(-1)]).toEqual([false, expect.stringContaining('待同步')]);

  const own = scopeKey;
  scopeKey = 'somebody else';
  expect(await services.tryOpenOfflineNewProduct(barcode)).toBe(false);
  scopeKey = own;
  // One more zero in front still leads to the same product.
  expect(await services.tryOpenOfflineNewProduct(`0${barcode}`)).toBe(true);
  const shown = ['name', 'short_name', 'specification', 'category_code', 'retail_price'].map(
    (name) => field(name).value,
  );
  // Names come back in capitals, and the price typed as 1890 is shown with a point between the
  // thousands. The short name was made from the name and the specification.
  expect(shown).toEqual(['GALLETITAS', expect.stringContaining('GALLETITAS*500'), '500', '02', '1.890']);
  expect([supplier().value, net().value, unit().value]).toEqual(['DON ZENÓN', '450', 'g']);
  // The short name goes on following what is typed.
  type('name', 'GALLETAS');
  expect(field('short_name').value).toContain('GALLETAS*500');

  // A product that waits here is kept by its barcode. Changing the code is refused, and the editor
  // stays open with the reason.
  type('barcode', '7790000000031');
  await save();
  expect([dialog().open, status()]).toEqual([true, expect.stringContaining('不能换条码')]);
});

test('once the database is back, its code leads to the product that waits here, not to an empty editor', async () => {
  await createProduct();
  // Creating in the database is now allowed, and still the waiting product goes first; an empty
  // editor would invite a second product with the same code.
  provide({
    usingChosenDatabaseBackup: () => false,
    canCreateProductInSelectedDatabase: () => true,
    verifyDatabaseBackupConnection: async () => false,
  });
  state.databaseConnection = { mode: 'lan' } as typeof state.databaseConnection;
  await services.openNewPosProduct(barcode);
  const list = need<HTMLDialogElement>('#localNewProductsDialog');
  expect([dialog().open, list.open, list.textContent]).toEqual([false, true, expect.stringContaining('GALLETITAS')]);
  list.close();
  // The state is shared by the tests of this file, and beforeEach doesn't reset this field.
  state.databaseConnection = null;
});

test('a category from an older list is chosen anew', async () => {
  await createProduct();
  // The product was saved under the old snapshot, so its code 02 might mean something else in the
  // new list. The field is emptied instead of being trusted.
  lists.category_snapshot = 'b'.repeat(64);
  await services.tryOpenOfflineNewProduct(barcode);
  expect([field('category_code').value, status()]).toEqual(['', expect.stringContaining('重新选择分类')]);
});

// The first and third are known as they stand. The second has one zero less than 0012345678, and
// counts as the same code because leading zeros don't tell products apart.
test.each(['7790000000024', '012345678', '0012345678'])('%s is no new barcode', async (code) => {
  expect(await services.openOfflineNewProduct(code)).toBe(false);
  expect([dialog().open, said]).toEqual([false, [expect.stringContaining('已经有这个条码')]]);
});

test('the phone looks for a barcode with and without its zeros', async () => {
  const copied = '0012345678';
  // Answers to the ten-digit code alone, so 12345678 is found only if the search also tries it
  // with two zeros in front.
  const readProductBackupByBarcode = (_database: string, code: string) =>
    JSON.stringify(code === copied ? { product: { barcode: copied } } : {});
  vi.stubGlobal('VarnoAndroid', { readProductBackupByBarcode });
  provide({
    offlineNewProductScope: () => ({ key: scopeKey, resourceId: '7', android: true }) as OfflineNewProductScope,
    verifiedAndroidBackupStatus: vi.fn(),
  });
  expect(await services.openOfflineNewProduct('12345678')).toBe(false);
  expect(said).toEqual([expect.stringContaining('已经有这个条码')]);
  vi.unstubAllGlobals();
});

test('where no categories are known nothing is created', async () => {
  provide({ offlineNewProductMetadata: () => null });
  await services.openNewPosProduct(barcode);
  expect([dialog().open, said]).toEqual([false, [expect.stringContaining('不能新建商品')]]);
  // The button is hidden some time after the refusal, hence the wait.
  await vi.waitFor(() => expect(document.querySelector('#openLocalNewProducts.hidden')).not.toBeNull());
});
