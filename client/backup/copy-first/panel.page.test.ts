/*
 * Tests the panel, the summary line and the check before a save on a page built from the panel's
 * markup, with services that the test answers by hand. Opening a product leaves its read pending;
 * a test then types or changes what the database has, and check lets the answer through. The phone
 * shell and the plain page behave differently, so openPage sets which one it is before start runs.
 * Each test begins with fresh data, and the page and the globals are cleared after it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { PosProductEditorDetails } from '../../../contract/editor';
import { provide, services } from '../../core/services';
import { beginState, state } from '../../core/state';
import { element } from '../../ui/page-under-test';
import markup from './panel.html?raw';
import type { EditorInputs, LatestProduct } from './services';
import { start } from './start';

const copy = { barcode: '1', gid: 7, updated_at: 'monday', name: 'Yerba', retail_price: 100 };
const typedFields = ['name', 'retail_price'] as const;

/**
 * Looked at when the answer is given, not when the product opens, so a test can still change it in
 * between. An error property makes the read fail.
 */
let latest: Partial<typeof copy> & Record<string, unknown>;
let details: Partial<PosProductEditorDetails>;
/**
 * Set by the pending read, so a product has to be open before this is called.
 */
let answer: () => void;
let said: string[];

const form = (): HTMLFormElement => element('#posProductEditForm');
const field = (name: string): HTMLInputElement => element(`[name="${name}"]`);
const panel = (): HTMLElement => element('#backupFirstProductPanel');
const summary = (): string => document.querySelector('#backupFirstProductSummaryStatus')?.textContent ?? '';
const status = (): string => element('#posEditorStatus').textContent;

function write(product: object): void {
  for (const name of typedFields) field(name).value = String(Reflect.get(product, name) ?? '');
}

function type(name: string, text: string): void {
  field(name).value = text;
  // Setting a value from code fires no event, and the panel listens on the form, so the event has
  // to be sent and has to bubble.
  field(name).dispatchEvent(new Event('input', { bubbles: true }));
}

const capture = (): EditorInputs => Object.fromEntries(typedFields.map((name) => [name, field(name).value]));

function openPage(shell = 'android-native-shell'): void {
  document.documentElement.className = shell;
  document.body.innerHTML = `<dialog id="posProductEditor"><form id="posProductEditForm" data-mode="edit">
    <header class="pos-editor-head"><i class="spring"></i></header>${markup}
    <section id="posSalesPanel"><div class="pos-sales-summary">12</div></section>
    <input name="name"><input name="retail_price" data-pos-money><p id="posEditorStatus"></p></form></dialog>`;
  vi.stubGlobal('LumatraAppBridge', { backupFirstAuthorizationValid: () => true });
  // Comes last, since the listeners go on elements of the markup above.
  start();
}

async function openProduct(): Promise<void> {
  expect(await services.tryOpenBackupFirstProduct('1')).toBe(true);
}

async function check(): Promise<void> {
  answer();
  await vi.waitFor(() => expect(form().dataset.backupFirstPhase).not.toBe('checking'));
}

beforeEach(() => {
  latest = { ...copy };
  details = { version: 3, inventory_only: false };
  said = [];
  // A connection in mode lan keeps a failed check from marking the form as an offline draft.
  beginState({ databaseConnection: JSON.parse('{"mode":"lan"}') });
  provide({
    notice: (message) => said.push(message),
    posProductMetadataCacheKey: () => 'shop|lan||me',
    parsePosMoneyValue: (value) => Number(value),
    canUseBackupFirstProduct: () => true,
    openBackupFirstProductPreview: async (barcode) => {
      form().dataset.barcode = barcode;
      element<HTMLDialogElement>('#posProductEditor').showModal();
      write(copy);
      return { base: { ...copy }, localOnly: false };
    },
    captureBackupFirstInputs: capture,
    readBackupFirstLatest: () =>
      new Promise((resolve, reject) => {
        answer = () =>
          latest.error ? reject(latest.error) : resolve({ snapshot: latest, details } as unknown as LatestProduct);
      }),
    applyBackupFirstLatest: async ({ snapshot }, kept, { same }) => {
      if (!same) write(snapshot);
      // Captured before the kept inputs are written back, so the result leaves those out.
      const captured = capture();
      write({ ...captured, ...kept });
      return captured;
    },
  });
});
afterEach(() => {
  document.documentElement.className = '';
  document.body.replaceChildren();
  vi.unstubAllGlobals();
  delete window.VarnoBackupFirstProduct;
});

test('on the phone a check that agrees says nothing', async () => {
  openPage();
  await openProduct();
  expect([panel().hidden, summary()]).toEqual([true, '正在核对可以先改重试']);
  await check();
  expect([panel().hidden, summary(), status(), said]).toEqual([true, '', '', []]);
});

// Each row holds the error's message, its status and a part of the text expected.
test.each([
  ['门店电脑没有响应', 503, '电脑没有回应'],
  ['Failed to fetch', 0, '网络暂时断开，正在显示手机备份'],
  ['?', 0, '没有核对成'],
])(
  'on the phone "%s" is told where the sales would stand, until another check succeeds',
  async (message, code, text) => {
    openPage();
    latest.error = Object.assign(new Error(message), { status: code });
    await openProduct();
    await check();
    expect([panel().hidden, summary()]).toEqual([true, expect.stringContaining(text)]);
    expect(element('#backupFirstProductMark').textContent).toBe('手机备份');
    // Without the error the next read succeeds, and the mark goes away with the message.
    delete latest.error;
    element('#backupFirstProductSummaryStatus button').click();
    expect(form().dataset.backupFirstPhase).toBe('checking');
    await check();
    expect([summary(), document.querySelector('#backupFirstProductMark')]).toEqual(['', null]);
  },
);

test('without any connection the change becomes one that the phone keeps', async () => {
  openPage();
  // With neither lan nor remote, a failed check marks the form as a draft that the phone keeps.
  state.databaseConnection = null;
  latest.error = new Error('offline');
  await openProduct();
  await check();
  expect([form().dataset.offlineDraft, status()]).toEqual(['true', expect.stringContaining('保存在手机里')]);
});

test('a product that may not be changed says so above the fields and beside the keys', async () => {
  openPage();
  latest.error = Object.assign(new Error('没有权限'), { status: 403 });
  await openProduct();
  await check();
  // A blocked phase isn't a quiet one, so the panel shows even on the phone, and the status
  // repeats the reason.
  expect([panel().hidden, status(), summary()]).toEqual([false, '没有权限', '']);
  expect(await services.confirmBackupFirstProduct()).toBe(false);
  expect(said).toEqual(['没有权限']);
});

test('what was typed in vain is named, and a save that was pressed before he could read it stops once', async () => {
  openPage();
  await openProduct();
  // The name isn't one of the fields that survive a replacement, so the newer one takes its place.
  type('name', 'Typed');
  Object.assign(latest, { updated_at: 'tuesday', name: 'Newer' });
  await check();
  const loss = expect.stringContaining('您改的商品名称要重新输入');
  expect([field('name').value, status()]).toEqual(['Newer', loss]);
  // The first save stops to show the loss; the second goes on, because he has been told.
  expect([await services.confirmBackupFirstProduct(), said]).toEqual([false, [loss]]);
  expect(await services.confirmBackupFirstProduct()).toBe(true);
});

test('a price that others changed too is saved only when the user says so', async () => {
  openPage();
  await openProduct();
  type('name', 'Typed');
  type('retail_price', '110');
  Object.assign(latest, { updated_at: 'tuesday', name: 'Newer', retail_price: 120 });
  await check();
  // The price outlives the replacement while the name is lost, so the question below has a line
  // for each.
  expect(field('retail_price').value).toBe('110');
  const ask = vi.fn(async () => false);
  provide({ showVarnoConfirm: ask });
  expect(await services.confirmBackupFirstProduct()).toBe(false);
  const message = '零售价：现在是 120，您输入了 110\n您改的商品名称要重新输入';
  expect(ask).toHaveBeenCalledWith(expect.objectContaining({ message }));
  ask.mockResolvedValue(true);
  // Once he has agreed, the next save doesn't ask again: one refusal and one consent make 2 calls.
  const answers = [await services.confirmBackupFirstProduct(), await services.confirmBackupFirstProduct()];
  expect([answers, ask.mock.calls.length]).toEqual([[true, true], 2]);
});

test('a price typed as the others have it needs no question', async () => {
  openPage();
  await openProduct();
  type('retail_price', '110');
  Object.assign(latest, { updated_at: 'tuesday', retail_price: 120 });
  await check();
  // 110 would conflict with the database's 120, but now both sides have 120.
  type('retail_price', '120');
  expect(await services.confirmBackupFirstProduct()).toBe(true);
});

test('a save that waited for a newer version stops and says why', async () => {
  openPage();
  await openProduct();
  Object.assign(latest, { updated_at: 'tuesday', retail_price: 120 });
  // Not awaited yet: the save waits for the read, which is answered below.
  const saving = services.confirmBackupFirstProduct();
  expect(status()).toBe('正在核对最新资料…');
  answer();
  // The price went from 100 to 120 after the save was pressed, so he has to look at it first.
  expect([await saving, status()]).toEqual([false, expect.stringContaining('请看一遍再保存')]);
});

test('while the phone keeps a change of the product nothing is written into it', async () => {
  openPage();
  // Since protectsInputs returns true, the newer price stays out of the form and the check ends as
  // failed.
  vi.stubGlobal('VarnoAndroidDeferredSave', { protectsInputs: () => true, sync: () => {}, obstacle: () => '' });
  await openProduct();
  Object.assign(latest, { updated_at: 'tuesday', retail_price: 120 });
  await check();
  expect([field('retail_price').value, form().dataset.backupFirstPhase]).toEqual(['100', 'failed']);
});

test('elsewhere the user compares the versions and chooses where he typed himself', async () => {
  openPage('');
  await openProduct();
  // Tags in a name must show as text and not become elements.
  Object.assign(latest, { updated_at: 'tuesday', name: '<b>Newer</b>', retail_price: 1234.5 });
  await check();
  expect(panel().textContent).toContain('有 2 项不同');
  expect(element('#backupFirstProductChanges').textContent).toContain('商品名称 Yerba → <b>Newer</b>');
  // The fields differ, but nothing was typed, so there is nothing to choose.
  expect(document.querySelectorAll('[data-backup-first-choice]')).toHaveLength(0);

  type('name', 'Typed');
  type('retail_price', '110');
  const choice = element<HTMLSelectElement>('[data-backup-first-choice="name"]');
  expect(choice.selectedOptions[0]?.text).toBe('用我输入的');
  choice.value = 'latest';
  choice.dispatchEvent(new Event('change', { bubbles: true }));
  // Typing again draws the list anew; the choice made before must still be there.
  type('retail_price', '115');
  expect(element<HTMLSelectElement>('[data-backup-first-choice="name"]').value).toBe('latest');
  element('#backupFirstProductAction').click();
  await vi.waitFor(() => expect(form().dataset.backupFirstPhase).toBe('ready'));
  // The name follows the choice of the latest value, the price the default, which keeps the user's
  // input.
  expect([field('name').value, field('retail_price').value]).toEqual(['<b>Newer</b>', '115']);
});

test('the session ends with the editor', async () => {
  openPage();
  await openProduct();
  element<HTMLDialogElement>('#posProductEditor').close();
  // The dialog's close event comes after close has returned, so the end of the session has to be
  // waited for.
  await vi.waitFor(() => expect(window.VarnoBackupFirstProduct?.hasSession()).toBe(false));
  expect([form().dataset.backupFirstPhase, summary()]).toEqual([undefined, '']);
});
