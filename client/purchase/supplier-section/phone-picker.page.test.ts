/*
 * Tests the phone's supplier field through the real editor section, with the host's functions
 * replaced. A test opens the editor with some assigned suppliers, types and presses keys as page
 * events, then compares the focused field, the listed options and what would be saved. `core` is
 * the product the host already knows, `read` delivers it when it is null, and `search` answers
 * each request for suppliers. All three are shared, so every test sets `core` before it loads the
 * section.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { PosProductEditorContext } from '../../../contract/editor';
import type { SupplierChoicesReply } from '../../../contract/suppliers';
import { provide } from '../../core/services';
import { element, pretendHost } from '../../ui/page-under-test';
import type { SupplierDirectory } from '../services';
import { coreOf, link, openEditor, saved, type } from './editor-under-test';

/**
 * Suppliers 2 and 3 only, so supplier 1 can be assigned without being among the results. The
 * generation b1 is the one coreOf gives.
 */
const found = (more: Partial<SupplierChoicesReply> = {}): SupplierChoicesReply => ({
  ...{ protocol: 1, resource: '7', items: [link('2'), link('3')], has_more: false, next_cursor: '' },
  ...{ physical_binding_generation: 'b1', ...more },
});

let core: PosProductEditorContext | null;
const search = vi.fn<(query: string, cursor: string) => Promise<SupplierChoicesReply>>();
const read = vi.fn<() => Promise<PosProductEditorContext | null>>();

/**
 * The field after the suppliers has no id, so its name stands in.
 */
const focusedId = (): string => document.activeElement?.id || document.activeElement?.getAttribute('name') || '';
const menu = (): string => element('#supplierGroupPickerMenu').textContent ?? '';
const options = (): HTMLButtonElement[] => [
  ...document.querySelectorAll<HTMLButtonElement>('#supplierGroupPickerMenu button'),
];
/**
 * The key goes to whatever has the cursor and bubbles like a real one, but the browser adds no
 * action of its own, such as moving on or submitting.
 */
const press = (key: string): boolean | undefined =>
  document.activeElement?.dispatchEvent(
    new KeyboardEvent('keydown', { key, code: key, bubbles: true, cancelable: true }),
  );

async function open(...assigned: Parameters<typeof coreOf>): Promise<SupplierDirectory> {
  // Has to be set before the editor loads, because peek hands out whatever is here at that moment.
  core = coreOf(...assigned);
  const directory = openEditor(() => {
    throw new Error('The list is not read on a phone.');
  });
  // As the editor does with what takes its cursor on.
  element('dialog').addEventListener('keydown', ({ key }) => key === 'End' && element('[name="next"]').focus());
  await directory.load({ canManage: true, isActive: () => true });
  return directory;
}

/**
 * Focus comes first: arriving in a field forgets what was typed, and Enter counts only in the
 * field that has the cursor.
 */
function write(selector: string, text: string): void {
  element(selector).focus();
  type(selector, text);
}

beforeEach(() => {
  // Only the timeouts are faked; promises and animation frames run as usual. vi.waitFor moves the
  // faked clock on while it waits, so it also gets past the search delay.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  // Comes before any editor is opened, since the cards ask for the host while they are drawn.
  pretendHost('VarnoAndroid/9');
  search.mockReset().mockImplementation(async () => found());
  read.mockReset();
  provide({ revealPosEditorStep: () => {} });
  Object.assign(window, {
    VarnoProductEditorContext: {
      peek: () => core,
      whenRead: async () => {
        // Kept once it is read, so peek knows it from then on; a null answer is asked for again
        // next time.
        core ??= await read();
        return core;
      },
      choices: (_: string, { q = '', cursor = '' }) => search(q, cursor),
    },
    // Plain containment: 'S' fits every supplier made by link, 'S3' only the one with the name S3.
    VarnoAndroidEditorMatch: (name: string, code: string, query: string) => `${name} ${code}`.includes(query),
    VarnoAndroidEditorDropdowns: { attach: () => {}, position: () => {} },
  });
});
afterEach(() => {
  vi.useRealTimers();
  pretendHost();
  // Taken away again so that no later test finds a phone's functions on the window.
  Object.assign(window, {
    ...{ VarnoProductEditorContext: undefined, VarnoAndroidEditorMatch: undefined },
    VarnoAndroidEditorDropdowns: undefined,
  });
});

test('one search follows the last letter, and Enter takes the first match on to its code', async () => {
  const directory = await open();
  write('#supplierGroupPicker0', 'S');
  write('#supplierGroupPicker0', 'S3');
  // Both letters fall within the delay: the menu already says that it searches, yet no request has
  // gone out.
  expect([menu(), search.mock.calls]).toEqual([expect.stringContaining('正在查找供应商…'), []]);
  await vi.advanceTimersByTimeAsync(250);
  expect(search.mock.calls).toEqual([['S3', '']]);
  press('Enter');
  // The empty first card now holds supplier 3, still without a code, and the cursor stands in its
  // code field.
  expect([focusedId(), saved(directory)]).toEqual(['supplierGroupItemCode0', ['3: ']]);
  press('Enter');
  expect(focusedId()).toBe('supplierGroupItemName0');
});

test('Enter before the answer searches at once and chooses nothing', async () => {
  const directory = await open();
  write('#supplierGroupPicker0', 'S3');
  press('Enter');
  // No time has passed on the faked clock, so the request comes from Enter itself. Nothing is
  // chosen, as there was no answer yet.
  expect([search.mock.calls, saved(directory)]).toEqual([[['S3', '']], []]);
  // The answer holds suppliers 2 and 3; only S3 contains the query and is listed.
  await vi.waitFor(() => expect(options().map(({ ariaLabel }) => ariaLabel)).toEqual(['S3 03']));
  press('Enter');
  expect(saved(directory)).toEqual(['3: ']);
});

test('Enter leads past a supplier that nobody has chosen, and out of one that nobody knows not at all', async () => {
  await open();
  element('#supplierGroupPicker0').focus();
  press('Enter');
  // Without a supplier the card's code and name can't be filled in, so the cursor goes past them.
  expect(focusedId()).toBe('next');
  write('#supplierGroupPicker0', 'ZZ');
  await vi.advanceTimersByTimeAsync(250);
  press('Enter');
  // The answer still brings S2 and S3, but neither contains ZZ: the cursor stays and the field
  // turns invalid.
  expect([focusedId(), element<HTMLInputElement>('#supplierGroupPicker0').validity.customError]).toEqual([
    'supplierGroupPicker0',
    true,
  ]);
  element('[name="next"]').focus();
  // Leaving drops the unknown name; the group has no supplier, so its text is empty.
  expect(element<HTMLInputElement>('#supplierGroupPicker0').value).toBe('');
});

test.each([
  ['begins where the last one did', { has_more: true, next_cursor: '3' }],
  ['repeats a supplier', { items: [link('3')] }],
  ['comes from another shop', { resource: '8' }],
])('a next page that %s is asked for again', async (_, second) => {
  await open();
  // The first answer is for opening the list, the second for the press on more.
  search.mockResolvedValueOnce(found({ has_more: true, next_cursor: '3' })).mockResolvedValueOnce(found(second));
  element('.supplier-group-toggle').click();
  await vi.waitFor(() => expect(options().at(-1)?.textContent).toBe('更多供应商'));
  options().at(-1)?.click();
  await vi.waitFor(() => expect(options().at(-1)?.textContent).toBe('重试'));
  search.mockResolvedValueOnce(found({ items: [link('4')] }));
  options().at(-1)?.click();
  await vi.waitFor(() => expect(options().map(({ ariaLabel }) => ariaLabel)).toEqual(['S2 02', 'S3 03', 'S4 04']));
  // The retry asks with cursor 3 again, and the refused page left no rows behind: the list goes
  // from 2 and 3 straight to 4.
  expect(search.mock.calls.map(([, cursor]) => cursor)).toEqual(['', '3', '3']);
});

test.each([
  ['are as he saw them', {}, ''],
  ['were changed elsewhere', { physical_binding_generation: 'b2' }, '刚刚在别处改过'],
])('whoever turns back to a product keeps his changes, and learns whether its suppliers %s', async (_, now, notice) => {
  const directory = await open(link('1', 'A1'));
  type('#supplierGroupItemCode0', 'A2');
  const restore = directory.captureDraft();
  directory.reset();
  // Makes the host forget the product, so that restoring the draft has to wait for `read`.
  core = null;
  // The supplier and its code A1 are the same in both cases; only the generation differs, b1
  // against b2.
  read.mockResolvedValue({ ...coreOf(link('1', 'A1')), ...now });
  restore(() => true);
  await vi.waitFor(() => expect(element<HTMLInputElement>('#supplierGroupItemCode0').disabled).toBe(false));
  expect(element('#supplierGroupStatus').textContent).toContain(notice);
  // The typed A2 survives in both cases. The button to refresh appears only with the notice.
  expect([saved(directory), document.querySelector('[data-refresh-suppliers]') !== null]).toEqual([
    ['1: A2'],
    notice !== '',
  ]);
});

test('a search that is dropped because the editor reads its product anew is asked once more', async () => {
  await open(link('1', 'A1'));
  // Rejects once; the second request gets the usual answer, and no retry is pressed in between.
  search.mockRejectedValueOnce(Object.assign(new Error('当前商品或数据库已切换'), { name: 'StaleScopeError' }));
  element('.supplier-group-toggle').click();
  await vi.waitFor(() => expect(options().map(({ ariaLabel }) => ariaLabel)).toContain('S3 03'));
});

test('whoever looks for a supplier while codes are being found goes on typing where he was', async () => {
  // Does nothing until the request for codes is made, which puts that request's resolver here.
  let answer = (_: unknown): void => {};
  core = coreOf(link('1', 'A1'));
  const directory = openEditor(() => new Promise((resolve) => (answer = resolve)));
  await directory.load({ canManage: true, isActive: () => true });
  element('.supplier-group-acquire').click();
  write('#supplierGroupPicker0', 'S3');
  answer({ resource: '7', protocol: 2, matches: [], candidate_groups: [], review_required_groups: [] });
  await vi.waitFor(() => expect(element<HTMLButtonElement>('.supplier-group-acquire').disabled).toBe(false));
  // Looked up anew, because the section may have drawn its cards again after the answer. The 2 is
  // the cursor's place behind S3.
  const field = element<HTMLInputElement>('#supplierGroupPicker0');
  expect([focusedId(), field.value, field.selectionStart]).toEqual(['supplierGroupPicker0', 'S3', 2]);
  await vi.advanceTimersByTimeAsync(250);
  press('Enter');
  // Supplier 1 makes way for 3, and its code A1 doesn't go along.
  expect(saved(directory)).toEqual(['-1', '3: ']);
});
