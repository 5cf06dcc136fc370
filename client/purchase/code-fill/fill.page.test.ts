/*
 * Tests how suppliers' codes get into the product form, from the press of the button to what would
 * be saved. The helper fill answers the editor's requests itself and holds the catalogue's reply
 * back until answer is called, so a test can change the form in between. The tests then compare
 * the saved codes with the status line. Each starts from a complete reply and overrides only the
 * part that it is about.
 */
import { expect, test, vi } from 'vitest';
import type { CandidateGroup, CatalogMatches, SupplierListReply } from '../../../contract/suppliers';
import { element } from '../../ui/page-under-test';
import type { SupplierDirectory } from '../services';
import { choose, link, listPage, openEditor, saved, type } from '../supplier-section/editor-under-test';

/**
 * Two packages of supplier 2, P1 and P12, in a group that may be picked from and has no default.
 */
const offer: CandidateGroup = {
  ...{ supplier: link('2'), provider_id: 'nini', catalog_sha256: 'a'.repeat(64), selectable: true },
  default_candidate_id: null,
  candidates: ['P1', 'P12'].map((item_code) => ({
    ...{ id: item_code, item_code, item_name: 'Té', brand: 'TACUARAL' },
    ...{ packaging: { name: 'PACK' }, container: { name: '', returnable: true } },
  })),
};
/**
 * One match, code A1 of supplier 1, and nothing else. What is passed in comes last and wins, even
 * a key set to undefined; that is how the incomplete replies are made.
 */
const found = (more: Partial<CatalogMatches> = {}): CatalogMatches => ({
  ...{ protocol: 2, resource: '7', matches: [link('1', 'A1')], ambiguous: [], unavailable: [] },
  ...{ candidate_groups: [], review_required_groups: [], ...more },
});

const told = (): string => element('#supplierGroupStatus').textContent ?? '';
const press = (selector: string): void => element(selector).click();
/**
 * Asks for the open attribute, so a closed dialog that is still in the document doesn't count.
 */
const isChoosing = (): boolean => document.querySelector('#supplierCatalogChoiceDialog[open]') !== null;
/**
 * Shared by all tests, so one that counts calls has to clear it first.
 */
const asked = vi.fn<(query: URLSearchParams) => void>();

/** With the button pressed; `answer` lets the shop's reply arrive. */
async function fill(reply: CatalogMatches, list: Partial<SupplierListReply> = {}) {
  // Replaced at once, as a promise runs its function while it is being created; the empty one only
  // gives the variable a value before that.
  let arrive: (matches: CatalogMatches) => void = () => {};
  const replied = new Promise<CatalogMatches>((resolve) => {
    arrive = resolve;
  });
  const directory: SupplierDirectory = openEditor((path) => {
    // The supplier list arrives without waiting; only the catalogue's reply is held back.
    if (!path.includes('/catalogs')) return listPage(list);
    asked(new URLSearchParams(path.split('?')[1]));
    return replied;
  }, 'create');
  // Loaded before the press, because the catalog_version in the list decides how, and whether, the
  // codes are asked for.
  await directory.load({ canManage: true, isActive: () => true });
  press('.supplier-group-acquire');
  const answer = async (): Promise<void> => {
    arrive(reply);
    // The button is enabled again once the reply has been dealt with, and only then is there a
    // result to look at.
    await vi.waitFor(() => expect(element<HTMLButtonElement>('.supplier-group-acquire').disabled).toBe(false));
  };
  return { directory, answer };
}

test('a table’s code is filled in, and what was left alone is counted', async () => {
  // Two matches make the "2 家" of the status, and the single unavailable entry its "1 项".
  const { directory, answer } = await fill(found({ unavailable: [{}], matches: [link('1', 'A1'), link('2', 'B')] }));
  await answer();
  expect([saved(directory), told()]).toEqual([
    ['1: A1', '2: B'],
    expect.stringMatching(/已填入 2 家.* 1 项已有不同资料/),
  ]);
  expect(isChoosing()).toBe(false);
});

test.each<[string, () => void]>([
  ['the barcode', () => type('[name="barcode"]', '780')],
  ['a supplier', () => choose('#supplierGroupSelect0', 'LUMATRA:3')],
])('nothing is filled in when %s was changed meanwhile', async (_, change) => {
  const { directory, answer } = await fill(found());
  change();
  // Read after the change and before the reply, so the comparison is with what the user left and
  // not with an empty form.
  const before = saved(directory);
  await answer();
  expect([saved(directory), told()]).toEqual([before, expect.stringContaining('没有填入')]);
});

test('an older computer is asked in its own way, and one without tables not at all', async () => {
  asked.mockClear();
  const { directory, answer } = await fill({ ...found(), protocol: undefined as never }, { catalog_version: 1 });
  await answer();
  expect([asked.mock.lastCall?.[0].has('catalog_schema_version'), saved(directory)]).toEqual([false, ['1: A1']]);
  await fill(found(), { catalog_version: 0 });
  // Still the one call of the first fill: with version 0 the press has sent no request for codes.
  expect(asked).toHaveBeenCalledTimes(1);
});

test('of several packages the picked one is saved, but not under another barcode', async () => {
  const { directory, answer } = await fill(found({ matches: [], candidate_groups: [offer] }));
  await answer();
  // First group, second candidate: P12.
  press('[data-candidate="0:1"]');
  expect([isChoosing(), saved(directory)]).toEqual([false, ['2: P12']]);
  type('[name="barcode"]', '780');
  // The pick was made for the former barcode, so saving now yields the refusal.
  expect(saved(directory)).toContain('条码已变化，请重新获取供方码。');
});

test('packages that were read for another barcode can’t be picked', async () => {
  const { directory, answer } = await fill(found({ matches: [], candidate_groups: [offer] }));
  await answer();
  type('[name="barcode"]', '780');
  // The dialog was opened before the barcode changed. The pick closes it and is refused, and
  // opening it again fails as well, since the stored reply belongs to the former barcode.
  press('[data-candidate="0:0"]');
  expect([isChoosing(), saved(directory), told()]).toEqual([false, [], expect.stringContaining('请重新获取供方码')]);
  press('[data-open-candidates]');
  expect([isChoosing(), told()]).toEqual([false, '条码已变化，请重新获取供方码。']);
});

// Each row spoils one thing in the reply. It is refused as a whole: the good match A1 that comes
// with the first three isn't filled in either.
test.each<[string, Partial<CatalogMatches>]>([
  ['of another shop', { resource: '8' }],
  ['without its packages', { candidate_groups: undefined as never }],
  ['with a package chosen in advance', { candidate_groups: [{ ...offer, default_candidate_id: 'P1' as never }] }],
  ['with a supplier that nobody may link', { matches: [link('1', 'A1', { source: 'LOCKED' })] }],
])('a reply %s changes nothing', async (_, reply) => {
  const { directory, answer } = await fill(found(reply));
  await answer();
  expect([saved(directory), told()]).toEqual([[], expect.stringContaining('没有读完整')]);
});

test('whoever types while the codes are looked for goes on at the same letter', async () => {
  const { answer } = await fill(found({ matches: [] }));
  // Looked up anew each time, as a redraw may put another element in its place.
  const field = (): HTMLInputElement => element('#supplierGroupItemCode0');
  field().focus();
  type('#supplierGroupItemCode0', 'A12');
  // In the middle of "A12", so that a caret which merely landed at the start or the end would be
  // noticed.
  field().setSelectionRange(2, 2);
  await answer();
  expect([document.activeElement, field().value, field().selectionStart]).toEqual([field(), 'A12', 2]);
});
