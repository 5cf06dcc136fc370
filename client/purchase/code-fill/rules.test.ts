/*
 * Tries fillMatches and takeCandidate on plain ProductSuppliers objects, with no page and no
 * request. Small builders make the suppliers, and texts turns the groups into short strings, so
 * one comparison shows both what was written and where. Results are also followed into changesOf,
 * which gives what would be saved.
 */
import { expect, test } from 'vitest';
import type { CandidateGroup, SupplierLink } from '../../../contract/suppliers';
import {
  addGroup,
  changesOf,
  groupsOf,
  isLinkGroup,
  type ProductSuppliers,
  removeGroup,
  typeIntoGroup,
} from '../supplier-groups/groups';
import { fillMatches, takeCandidate } from './rules';

/**
 * The code is the id with a 0 before it, so link('1') has 01. The fields in more are spread last
 * and win, which is how a case gets code 77 or a stopped supplier.
 */
const link = (id: string, item_code = '', item_name = '', more: Partial<SupplierLink> = {}): SupplierLink => ({
  ...{ resource: '7', source: 'LUMATRA', id, revision: '1', code: `0${id}`, name: `S${id}`, address: '', contact: '' },
  ...{ phone: '', mobile: '', email: '', website: '', note: '', stopped: false, unresolved: false },
  ...{ item_code, item_name, ...more },
});

/**
 * The choices are always suppliers 1 and 2, so link('9') stands for one that the list doesn't
 * know. With nothing assigned, groupsOf still gives one blank group, seen in the texts as "–: , ".
 */
function product(...assigned: SupplierLink[]): ProductSuppliers {
  return { resource: '7', assigned, choices: [link('1'), link('2')], groups: groupsOf(assigned), removed: new Map() };
}

/** "supplier: code, name" of each group. */
const texts = ({ groups }: ProductSuppliers): string[] =>
  groups.map((group) => `${isLinkGroup(group) ? group.id : '–'}: ${group.item_code}, ${group.item_name}`);

/**
 * The ids run from 10 to 109, so supplier 1 isn't among them and a refusal can only come from the
 * limit.
 */
const full = (): ProductSuppliers => product(...Array.from({ length: 100 }, (_, index) => link(`${index + 10}`, 'X')));

// Each row holds the title, the product, the match, the number expected from fillMatches and the
// text of the first group.
test.each<[string, ProductSuppliers, SupplierLink, number, string]>([
  ['fills the gaps of a supplier', product(link('1', '', 'Té')), link('1', 'A1', 'Té'), 1, '1: A1, Té'],
  ['leaves another code', product(link('1', 'B')), link('1', 'A1', 'Té'), 0, '1: B, '],
  ['leaves another name', product(link('1', '', 'Mate')), link('1', 'A1', 'Té'), 0, '1: , Mate'],
  ['takes no name for another one', product(link('1', 'A1', 'Mate')), link('1', 'A1'), 1, '1: A1, Mate'],
  ['takes the place of an empty group', product(), link('1', 'A1'), 1, '1: A1, '],
  ['adds whom the list doesn’t show', product(), link('9', 'A1'), 1, '9: A1, '],
  ['adds nobody whose code has changed', product(), link('1', 'A1', '', { code: '77' }), 0, '–: , '],
  ['adds nobody to a hundred', full(), link('1', 'A1'), 0, '10: X, '],
])('what a code table knows %s', (_, suppliers, match, filled, first) => {
  // The count stays the same on the second run because a match that agrees with its group counts
  // as filled, even when no text had to be written.
  expect([fillMatches(suppliers, [match]), texts(suppliers)[0]]).toEqual([filled, first]);
  // Once more it finds all as it left it.
  expect([fillMatches(suppliers, [match]), texts(suppliers)[0]]).toEqual([filled, first]);
});

test('a supplier that was just removed doesn’t come back, and a group with text in it keeps its place', () => {
  const suppliers = product(link('1', 'A1'));
  addGroup(suppliers);
  // filter makes a new array, so removeGroup can change the groups while the loop runs.
  for (const group of suppliers.groups.filter(isLinkGroup)) removeGroup(suppliers, group);
  // The text makes the blank group count as used: supplier 2 is added behind it and doesn't take
  // its place.
  for (const group of suppliers.groups) typeIntoGroup(group, 'item_code', 'MÍO');
  expect([fillMatches(suppliers, [link('1', 'A1'), link('2', 'A2')]), texts(suppliers)]).toEqual([
    1,
    ['–: MÍO, ', '2: A2, '],
  ]);
});

const pack = {
  id: 'c1',
  item_code: 'P12',
  item_name: 'Té x 12',
  brand: '',
  packaging: { name: '' },
  container: { name: '' },
};
/**
 * The hash of 64 letters and the null default have the form that checkReply in fill.ts asks of a
 * group.
 */
const offer: CandidateGroup = {
  ...{ supplier: link('1'), provider_id: 'nini', catalog_sha256: 'a'.repeat(64), selectable: true },
  ...{ default_candidate_id: null, candidates: [pack] },
};

test('a picked package goes into the save until its code is typed over', () => {
  const suppliers = product(link('1'));
  expect(takeCandidate(suppliers, offer, pack, '779')).toBe('');
  // The choice names the table, its hash, the barcode searched for and the package, so the save
  // tells exactly what was picked.
  const picked = { provider_id: 'nini', catalog_sha256: offer.catalog_sha256, ean: '779', candidate_id: 'c1' };
  const expected = { item_code: 'P12', item_name: 'Té x 12', linked_expected: true };
  expect(changesOf(suppliers).upsert).toMatchObject([{ ...expected, catalog_choice_expected: picked }]);
  // P1 is no longer the code of the picked package, so the choice must leave the save along with
  // it.
  for (const group of suppliers.groups) typeIntoGroup(group, 'item_code', 'P1');
  expect(changesOf(suppliers).upsert[0]).not.toHaveProperty('catalog_choice_expected');
});

test.each([
  ['the supplier has another code', product(link('1', 'X')), '已有不同的货号或品名'],
  ['there are a hundred', full(), '每件商品最多设置100家供应商。'],
  ['the supplier was stopped', product(link('1', '', '', { stopped: true })), '已停用'],
])('a package is refused when %s', (_, suppliers, reason) => {
  // Strings taken beforehand, not the groups themselves, which would change along with any wrong
  // write.
  const before = texts(suppliers);
  expect(takeCandidate(suppliers, offer, pack, '779')).toContain(reason);
  expect(texts(suppliers)).toEqual(before);
});
