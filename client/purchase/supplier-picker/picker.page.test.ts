/*
 * Runs the offline supplier picker in a real page through the directory that the editor uses:
 * `loadLocalCreate` puts an intent in, and `captureLocalCreate` reads back what would be kept with
 * the product. Each test pretends to be an Android host unless it switches to another.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { element, pretendHost } from '../../ui/page-under-test';
import type { SupplierDirectory, SupplierIntent } from '../services';
import { link, listPage, openEditor, type } from '../supplier-section/editor-under-test';
import '../supplier-section/panel.css';

const chosen = { resource: '7', source: 'LUMATRA', id: '2', code: '02', name: 'S2' } as const;
const kept: SupplierIntent = { query: '02 S2', selection: chosen, item_code: 'A1' };

/**
 * Requests throw, so what a test sees can only come from the copied list or the intent; a `list`
 * of null stands for a device without a copy.
 */
function open(intent: SupplierIntent | null, list: unknown = listPage()): SupplierDirectory {
  Object.assign(window, { VarnoCatalogReference: { cached: () => list, context: () => ({ key: '' }) } });
  const directory = openEditor(() => {
    throw new Error('offline');
  }, 'create');
  // `isPickerValid` requires this mark; without it typing and clicks would change nothing.
  element('form').dataset.offlineCreate = 'true';
  directory.loadLocalCreate?.({ intent, isActive: () => true });
  return directory;
}

beforeEach(() => pretendHost('VarnoAndroid/9'));
afterEach(() => {
  pretendHost();
  Object.assign(window, { VarnoCatalogReference: undefined });
});

// Only the first case finds the supplier among the choices. In the other two `chosen` is null and
// `selectionIntent` carries the selection through, with the same result.
test.each<[string, unknown]>([
  ['is in the list', listPage()],
  ['was stopped', listPage({ items: [link('2', '', { stopped: true })] })],
  ['can’t be looked up', null],
])('a supplier chosen earlier stays with the product when he %s', (_, list) => {
  expect(open(kept, list).captureLocalCreate?.()).toEqual(kept);
});

test('what is typed over a choice takes its place, and a name too long to be looked for gives way to the code', () => {
  const directory = open(kept);
  type('#posSupplierSelection', 'Nini');
  expect(directory.captureLocalCreate?.()).toEqual({ query: 'Nini', selection: null, item_code: 'A1' });
  // Code, space and name make 2 + 1 + 200 = 203 characters, over the limit of 200, so the query
  // becomes the code `03`.
  const long = open(null, listPage({ items: [link('3', '', { name: 'S'.repeat(200) })] }));
  element('#posChooseSupplier').click();
  element('#posSupplierInlineOptions button').click();
  type('#posSupplierItemCode', ' B2 ');
  expect(long.captureLocalCreate?.()).toMatchObject({ query: '03', selection: { id: '3' }, item_code: 'B2' });
});

test('a desktop, which has no list, and whoever is not in the list have the typed name', () => {
  const typedName = (): boolean => element('#posEditorSupplierSearch').checkVisibility();
  open(kept);
  expect(typedName()).toBe(false);
  element('.supplier-picker-clear').click();
  expect(typedName()).toBe(true);
  // The host has to change before the editor is opened again, as the field is built on opening.
  pretendHost('VarnoWindows/1');
  open(null);
  expect([typedName(), document.querySelector('#posSupplierSelection')]).toEqual([true, null]);
});
