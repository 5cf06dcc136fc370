/*
 * Checks what a save sends after the user has rearranged a product's suppliers. Each row of the
 * table builds a product from its assigned links, applies a change through the functions under
 * test, and compares the short form of changesOf with the expected lines. Two further tests cover
 * suppliers that can't be taken and the limits on the number of groups.
 */
import { expect, test } from 'vitest';
import type { SupplierLink, SupplierRecord } from '../../../contract/suppliers';
import {
  addGroup,
  changesOf,
  chooseSupplier,
  groupsOf,
  isLinkGroup,
  type ProductSuppliers,
  removeGroup,
  type SupplierGroup,
  typeIntoGroup,
} from './groups';

const record = (id: string, more: Partial<SupplierLink> = {}): SupplierRecord => ({
  ...{ resource: '7', source: 'LUMATRA', id, revision: '1', code: `0${id}`, name: `S${id}`, address: '', contact: '' },
  ...{ phone: '', mobile: '', email: '', website: '', note: '', stopped: false },
  ...more,
});
const link = (id: string, item_code = `A${id}`, more: Partial<SupplierLink> = {}): SupplierLink => ({
  ...record(id),
  ...{ item_code, item_name: '', unresolved: false },
  ...more,
});

/** Of a shop with the suppliers 1 to 9. */
function product(...assigned: SupplierLink[]): ProductSuppliers {
  const choices = [...'123456789'].map((id) => record(id));
  // groupsOf clones the links, so typing into a group leaves assigned untouched as the state to
  // compare with.
  return { resource: '7', assigned, choices, groups: groupsOf(assigned), removed: new Map() };
}

function at({ groups }: ProductSuppliers, index: number): SupplierGroup {
  const group = groups[index];
  if (!group) throw new Error(`There is no group ${index}.`);
  return group;
}
const choose = (suppliers: ProductSuppliers, index: number, id: string): boolean =>
  chooseSupplier(suppliers, at(suppliers, index), `LUMATRA:${id}`);

/** Each change in short: what it removes, what it writes, and over what. */
function sent(suppliers: ProductSuppliers): string[] {
  // Removals come first whatever the order of the changes. A plus marks a supplier that the
  // product didn't have: "+4 >D4" links 4 with the code D4 over an empty one.
  const { upsert, remove } = changesOf(suppliers);
  return [
    ...remove.map(({ id, item_code_expected }) => `-${id} ${item_code_expected}`),
    ...upsert.map(
      ({ id, item_code, item_code_expected, linked_expected }) =>
        `${linked_expected ? '' : '+'}${id} ${item_code_expected}>${item_code}`,
    ),
  ];
}

test.each<[string, SupplierLink[], (suppliers: ProductSuppliers) => void, string[]]>([
  ['nothing was changed', [link('1')], () => {}, []],
  ['it has none', [], () => {}, []],
  [
    'one is exchanged, one removed and one gets a new code',
    [link('1'), link('2'), link('3')],
    (suppliers) => {
      choose(suppliers, 0, '4');
      // Choosing puts a new object into the list, so the group has to be fetched again before
      // typing.
      typeIntoGroup(at(suppliers, 0), 'item_code', 'D4');
      removeGroup(suppliers, at(suppliers, 1));
      // The removal moved supplier 3 from index 2 to 1; its typed code is sent trimmed, as C9.
      typeIntoGroup(at(suppliers, 1), 'item_code', ' C9 ');
    },
    ['-1 A1', '-2 A2', '+4 >D4', '3 A3>C9'],
  ],
  [
    'a removed one is chosen again in another group',
    [link('1'), link('2')],
    (suppliers) => {
      removeGroup(suppliers, at(suppliers, 0));
      addGroup(suppliers);
      // Choosing 1 again restores its code A1 and takes it off the removed ones, so nothing is
      // left to send.
      choose(suppliers, 1, '1');
    },
    [],
  ],
  [
    'blanks are typed around a code',
    [link('1')],
    (suppliers) => typeIntoGroup(at(suppliers, 0), 'item_code', ' A1 '),
    [],
  ],
  ['another program has stored blanks', [link('1', ' A1')], () => {}, ['1  A1>A1']],
  [
    'the code was typed before its supplier was chosen',
    [],
    (suppliers) => {
      typeIntoGroup(at(suppliers, 0), 'item_code', 'X');
      choose(suppliers, 0, '5');
    },
    ['+5 >X'],
  ],
  [
    'a typed code stays behind with its supplier',
    [link('1')],
    (suppliers) => {
      typeIntoGroup(at(suppliers, 0), 'item_code', 'X');
      // Unlike a blank group, a linked one doesn't pass its typed code on, so 5 starts with an
      // empty code.
      choose(suppliers, 0, '5');
    },
    ['-1 A1', '+5 >'],
  ],
  [
    'the same supplier is chosen once more',
    [link('1')],
    (suppliers) => {
      typeIntoGroup(at(suppliers, 0), 'item_code', 'X');
      // The group has this key already, so the choice returns early and X survives.
      choose(suppliers, 0, '1');
    },
    ['1 A1>X'],
  ],
  [
    'the database lets nobody change them',
    [link('1', ' A1', { unresolved: true }), link('2', ' A2', { source: 'LOCKED' })],
    (suppliers) => removeGroup(suppliers, at(suppliers, 0)),
    [],
  ],
])('a save tells what the database must do when %s', (_, assigned, change, expected) => {
  const suppliers = product(...assigned);
  change(suppliers);
  expect(sent(suppliers)).toEqual(expected);
});

test('a supplier that another group has, or that was stopped, is not taken', () => {
  const suppliers = product(link('1'), link('2'));
  suppliers.choices.push(record('10', { stopped: true }));
  // False means only that another group holds the supplier. The stopped one gives true but is
  // ignored, and sent, evaluated last, shows that neither attempt changed anything.
  expect([choose(suppliers, 1, '1'), choose(suppliers, 1, '10'), sent(suppliers)]).toEqual([false, true, []]);
});

test('a product has 100 groups at most, and never none', () => {
  const suppliers = product(link('1'));
  // One group is there already, so 99 calls add one and the other 21 do nothing.
  for (let count = 0; count < 120; count += 1) addGroup(suppliers);
  expect(suppliers.groups).toHaveLength(100);
  // Removing the last group puts a blank one in its place, so waiting for an empty list would
  // never end.
  while (suppliers.groups.some(isLinkGroup) || suppliers.groups.length > 1) removeGroup(suppliers, at(suppliers, 0));
  // The blank's number comes from a counter that the whole module shares, so its value depends on
  // what ran before.
  expect(suppliers.groups).toEqual([{ blank: expect.any(Number), item_code: '', item_name: '' }]);
});
