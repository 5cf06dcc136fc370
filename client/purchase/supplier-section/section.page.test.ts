/*
 * Works the supplier section as a user does and looks at what would be saved. Each test opens an
 * editor on replies made up for it, changes fields by typing, choosing or clicking, and reads the
 * result from saved, hasEdits and the page. Where a save is held back, saved gives the message
 * instead of the list of changes. The place key is shared with the helpers and set anew before
 * each test, because one test switches the account.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { SupplierListReply } from '../../../contract/suppliers';
import { element } from '../../ui/page-under-test';
import type { SupplierDirectory } from '../services';
import { choose, link, listPage, openEditor, place, saved, type } from './editor-under-test';

const active = { canManage: true, isActive: () => true };
const told = (): string => element('#supplierGroupStatus').textContent ?? '';
const field = (selector: string): HTMLInputElement => element(selector);

beforeEach(() => {
  place.key = '7|lan||ana';
});

async function open(reply: Partial<SupplierListReply> = {}, mode = 'edit'): Promise<SupplierDirectory> {
  const directory = openEditor(() => listPage(reply), mode);
  await directory.load(active);
  return directory;
}

// Each row holds the replies in the order in which they are asked for. In the first the total
// grows from 4 to 5 between two pages; in the third an empty page comes while the total still says
// 4; in the last only the third supplier carries resource 8.
test.each<[string, Partial<SupplierListReply>[], string]>([
  ['somebody came between two pages', [{ total: 4 }, { items: [link('4')], total: 5 }], '没有读完整'],
  ['somebody stands on both pages', [{ total: 4 }, { items: [link('3')], total: 4 }], '没有读完整'],
  ['nothing follows', [{ total: 4 }, { items: [], total: 4 }], '没有读完整'],
  [
    'one belongs to another shop',
    [{ items: [link('1'), link('2'), link('3', '', { resource: '8' })] }],
    '另一个商品数据库',
  ],
])('a list is not offered in part: %s', async (_, pages, reason) => {
  // Every read takes the next reply off the row, so the second request gets the second page.
  const directory = openEditor(() => listPage(pages.shift()));
  await directory.load(active);
  expect(told()).toContain(reason);
  expect([field('#supplierGroupSelect0').disabled, field('.supplier-group-add').disabled]).toEqual([true, true]);
  expect(saved(directory)).toEqual([]);
});

// A code without a supplier is an edit already, but saving answers with a message until one is
// chosen. Choosing draws the section again, so the check of the active id shows that the cursor
// came back to the new select. The reset is waited for because the section answers it in a
// microtask.
test('what is typed before a supplier is chosen goes with him, and not without him', async () => {
  const directory = await open({}, 'create');
  type('#supplierGroupItemCode0', 'A1');
  expect([saved(directory), directory.hasEdits?.()]).toEqual([expect.stringContaining('请选择供应商'), true]);
  field('#supplierGroupSelect0').focus();
  choose('#supplierGroupSelect0', 'LUMATRA:2');
  expect([saved(directory), document.activeElement?.id]).toEqual([['2: A1'], 'supplierGroupSelect0']);
  element<HTMLFormElement>('form').reset();
  await vi.waitFor(() => expect(field('#supplierGroupItemCode0').value).toBe('A1'));
});

// The added group stands at index 1 and is empty, so it counts as an edit only once a supplier is
// chosen in it.
test('a group that nobody has begun is nothing to lose', async () => {
  const directory = await open({ assigned: [link('1', 'A1')] });
  element('.supplier-group-add').click();
  expect(directory.hasEdits?.()).toBe(false);
  choose('#supplierGroupSelect1', 'LUMATRA:2');
  expect(directory.hasEdits?.()).toBe(true);
});

// While no group has a supplier, the closed section shows the typed name; after the choice it
// shows S2. A reset takes the class off the typed field again.
test('the shop’s own suppliers take the place of the typed name, which stays what it was', async () => {
  const directory = await open();
  const gist = element('[data-fold-gist]');
  expect([element('.field').matches('.supplier-group-legacy-field'), gist.textContent]).toEqual([true, 'DON JOSÉ']);
  choose('#supplierGroupSelect0', 'LUMATRA:2');
  expect(gist.textContent).toBe('S2');
  directory.reset();
  expect(element('.field').matches('.supplier-group-legacy-field')).toBe(false);
});

// An untouched single supplier leaves nothing to save even with version 0. The message comes only
// with the first change.
test('a computer that knows only one supplier for a product is told apart before anything is sent', async () => {
  const directory = await open({ supplier_item_names_version: 0 as never, assigned: [link('1', 'A1')] });
  expect(saved(directory)).toEqual([]);
  type('#supplierGroupItemCode0', 'A2');
  expect(saved(directory)).toContain('请更新数据库主机后，再保存多个供应商及各自商品名称。');
});

// After loading, isActive turns false and the middle parts of the key change, yet the edit is
// still saved. Only another last part, eva for ana, holds it back.
test('changes outlive the connection that the product was read on, but not the account', async () => {
  let isConnected = true;
  const directory = openEditor(() => listPage({ assigned: [link('1', 'A1')] }));
  await directory.load({ canManage: true, isActive: () => isConnected });
  isConnected = false;
  place.key = '7|remote|x|ana';
  type('#supplierGroupItemCode0', 'A2');
  expect(saved(directory)).toEqual(['1: A2']);
  place.key = '7|lan||eva';
  expect(saved(directory)).toContain('供应商还没有核对好');
});

// The click removes the first group, so supplier 2 moves up to index 0 and the text B9 goes to
// him: the save carries -1 and 2: B9. The draft is captured before the reset, which takes the
// section off the page, and has to bring back both changes.
test('the editor turns back to a product with its changes', async () => {
  const directory = await open({ assigned: [link('1', 'A1'), link('2', 'B2')] });
  element('.supplier-group-remove').click();
  type('#supplierGroupItemCode0', 'B9');
  const restore = directory.captureDraft();
  directory.reset();
  expect([saved(directory), document.querySelector('#posSupplierDirectory')]).toEqual([[], null]);
  restore(() => true);
  expect([saved(directory), field('#supplierGroupItemCode0').value]).toEqual([['-1', '2: B9'], 'B9']);
});

/**
 * A change as an earlier save would have sent it: the new code is N, and the expected values say
 * what the product held before. For supplier 3 linked_expected is false, as he was not linked yet.
 */
const change = (id: string, item_code_expected: string, linked_expected = true) => ({
  ...({ resource: '7', source: 'LUMATRA', id, code: `0${id}`, item_code: 'N', item_name: '' } as const),
  ...{ item_code_expected, item_name_expected: '', linked_expected },
});

// The product holds A1 in both rows. An earlier save that expected A0 meets a different value,
// which gives the notice, but its changes are kept all the same.
test.each([
  ['as it was', 'A1', ''],
  ['changed by somebody else', 'A0', '供应商在别处也改过'],
])('an earlier save is gone on with over a product that is %s', async (_, seen, notice) => {
  const directory = openEditor(() => listPage({ assigned: [link('1', 'A1')] }));
  const loaded = directory.load(active);
  // Handed over while the list is still being read, so the changes have to wait for the groups
  // that they belong to.
  directory.resumeChanges?.({ upsert: [change('1', seen), change('3', '', false)], remove: [] });
  await loaded;
  expect([saved(directory), directory.hasEdits?.()]).toEqual([['1: N', '3: N'], true]);
  expect(told()).toContain(notice);
});

// Nothing is loaded here, so what is saved comes from the resumed changes alone, and the reset has
// to drop them.
test('where no supplier can be read, the next save repeats what the earlier one said', () => {
  const directory = openEditor(() => {
    throw new Error('offline');
  });
  directory.resumeChanges?.({ upsert: [change('1', 'A1')], remove: [] });
  expect(saved(directory)).toEqual(['1: N']);
  directory.reset();
  expect(saved(directory)).toEqual([]);
});
