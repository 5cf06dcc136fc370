/*
 * Saves product edits into the phone's queue and checks what is queued, what the user is told and
 * whether the editor closes. The stubbed queue reads isOnline, isWaiting and rows at each call, so
 * a test changes the situation by assigning them. The editor is open on a product before each
 * test. Results are read from the enqueueDeferred mock, from page.said and from page.writes, which
 * stays empty when nothing goes to the server.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { services } from '../../../core/services';
import { state } from '../../../core/state';
import type { DeferredEditIntent, ProductSaveJob, StagedProductEdit } from '../../../saving/queue/job';
import type { ProductSaveQueue } from '../../../saving/queue/services';
import type { ProductSaveQueueUI } from '../../../saving/services';
import { startStagedSaves } from '../../../saving/staged/start';
import { pretendHost } from '../../../ui/page-under-test';
import {
  barcode,
  dialog,
  type EditorUnderTest,
  field,
  need,
  openEditorPage,
  product,
  snapshot,
  type,
} from './editor-under-test';

let page: EditorUnderTest;
let isOnline: boolean;
let isWaiting: boolean;
let rows: Partial<ProductSaveJob>[];
const enqueueDeferred = vi.fn(async (_edit: StagedProductEdit) => 'single-1');
const discardEditing = vi.fn(async () => {});
const showVarnoConfirm = vi.fn(async () => true);

const computer = () => need<HTMLButtonElement>('#saveAndQueuePosProduct');
const noLabel = () => need<HTMLButtonElement>('#savePrintContinueScan');
/**
 * Looked up at each call, since the object is removed from the window after every test.
 */
const staged = () => {
  if (!window.VarnoAndroidDeferredSave) throw new Error('Nothing is staged here.');
  return window.VarnoAndroidDeferredSave;
};
/**
 * Sets the value without firing an input event.
 */
const write = (id: string, value: string): void => {
  need<HTMLInputElement>(id).value = value;
};

beforeEach(async () => {
  vi.clearAllMocks();
  pretendHost('VarnoAndroid/3.0');
  [isOnline, isWaiting] = [true, false];
  page = openEditorPage({
    deferredProductEditContext: () => ({
      base: { ...product({ barcode }), product_form: 'NORMAL', editor_supplier_name: '' },
      resourceId: '7',
      scope: page.scope,
      epoch: state.posProductLoadToken,
    }),
  });
  const context = () => ({ identity: '["1","7"]', scope: '', editorScope: page.scope, online: isOnline });
  const queue: Partial<ProductSaveQueueUI> = {
    available: () => true,
    context,
    blocked: () => isWaiting,
    enqueueDeferred,
    engine: { rows: () => rows as ProductSaveJob[], discardEditing: discardEditing as unknown } as ProductSaveQueue,
  };
  vi.stubGlobal('VarnoProductSaveQueueUI', queue);
  startStagedSaves();
  await services.openPosProductEditor(barcode);
  // Set once the editor is open, so that this mock is the one in place; it agrees unless a test
  // tells it otherwise.
  services.showVarnoConfirm = showVarnoConfirm;
});
afterEach(() => {
  // One test fakes setTimeout, and the next needs the real one.
  vi.useRealTimers();
  Reflect.deleteProperty(window, 'VarnoAndroidDeferredSave');
  Reflect.deleteProperty(window, 'VarnoAndroidProductActions');
  vi.unstubAllGlobals();
});

const intents = (): DeferredEditIntent[] => enqueueDeferred.mock.calls.map(([{ intent }]) => intent);

test('without the database what was changed is kept, and nothing else', async () => {
  isOnline = false;
  type('retail_price', '3290');
  // An emptied number is queued as null and not left out, so clearing a field counts as a change.
  type('carton_quantity', '');
  write('#posEditorChineseName', '巴拉圭茶');
  // The spaces around the name are gone in the queued supplier.
  write('#posEditorSupplierSearch', ' MAYORISTA ');
  write('#posNetQuantity', '1');
  write('#posNetUnit', 'kg');
  // 8 in stock less 9 gives -1, so the intent carries confirm_negative after the mock has agreed.
  write('#posInventoryDelta', '-9');
  await services.savePosProduct(computer());
  expect(intents()).toEqual([
    {
      resourceId: '7',
      changes: { retail_price: 3290, carton_quantity: null },
      extensions: {
        chinese_name: '巴拉圭茶',
        supplier: { source: 'CUSTOM', name: 'MAYORISTA' },
        net_quantity: '1',
        net_unit: 'kg',
      },
      inventory: { delta: '-9', expected_stock: '8', reason: '未填写', confirm_negative: true },
      printLabel: true,
      unverified: [],
    },
  ]);
  expect(page.said).toEqual(['已保存到手机，待同步；电脑商品尚未更新。同步后由电脑打印价签。']);
  expect([dialog().open, page.writes]).toEqual([false, []]);
});

test('who puts a waiting change back as it was has nothing sent any more', async () => {
  isOnline = false;
  // The form now corrects the waiting job single-1. No field differs from the product, so nothing
  // is left to send and that job is discarded.
  need('#posProductEditForm').dataset.correctedSave = 'single-1';
  await services.savePosProduct(noLabel());
  expect(discardEditing).toHaveBeenCalledExactlyOnceWith('single-1', expect.anything());
  expect([intents(), page.said, dialog().open]).toEqual([[], ['已改回原样，原来的修改不再同步'], false]);
});

test('another category goes with its list, its number and its subcategory', async () => {
  isOnline = false;
  // Only the category is set here; the save itself adds the emptied subcategory and the snapshot
  // of the category list.
  field('category_code').value = '02';
  await services.savePosProduct(noLabel());
  expect(intents()).toMatchObject([
    {
      changes: { category_code: '02', subcategory_code: '' },
      category_binding: { expected_category_snapshot: snapshot },
    },
  ]);
});

// Each case spoils one thing after a valid change of price. 1.00005 has five decimals, which is
// too many, and the rejected promise makes only the next queueing fail.
test.each([
  ['half a net content', () => write('#posNetUnit', ''), '净含量'],
  ['a stock that can’t be', () => write('#posInventoryDelta', '1.00005'), '小数位数太多'],
  [
    'a full phone',
    () => enqueueDeferred.mockRejectedValueOnce(new Error('手机空间不足')),
    '手机未能暂存：手机空间不足；原输入仍保留。',
  ],
])('%s is said, and the editor stays as it is', async (_, spoil, message) => {
  isOnline = false;
  type('retail_price', '3290');
  spoil();
  await services.savePosProduct(noLabel());
  expect(page.said).toEqual([expect.stringContaining(message)]);
  // The typed price is still there and the key works again, so the user can correct the input and
  // press once more.
  expect([dialog().open, field('retail_price').value, noLabel().disabled]).toEqual([true, '3290', false]);
});

// An empty queue and a failed job both leave the editor silent; only a job that is still sending
// brings a message.
test.each<[string, Partial<ProductSaveJob>[], string[]]>([
  ['arrived', [], []],
  ['is still on its way', [{ id: 'single-1', state: 'sending' }], ['已保存到手机，待同步；电脑商品尚未更新。']],
  ['was refused, which the queue tells', [{ id: 'single-1', state: 'failed' }], []],
])(
  'a change of a product that is still being read is sent at once, and the user hears of it when it %s',
  async (_, jobs, said) => {
    // The database is online here; what is unusual is that the product has not been loaded yet.
    need('#posProductEditForm').dataset.productLoaded = 'false';
    type('retail_price', '3290');
    rows = jobs;
    // Only setTimeout is faked, so promises go on by themselves while the test decides when the
    // delay ends.
    vi.useFakeTimers({ toFake: ['setTimeout'] });
    await services.savePosProduct(noLabel());
    expect([dialog().open, page.said]).toEqual([false, []]);
    await vi.advanceTimersByTimeAsync(1500);
    expect(page.said).toEqual(said);
  },
);

test('who doesn’t want the stock changed goes on editing, and nobody writes over his input', async () => {
  isOnline = false;
  write('#posInventoryDelta', '2');
  expect(staged().protectsInputs()).toBe(false);
  // The confirmation says no to the next question only.
  showVarnoConfirm.mockResolvedValueOnce(false);
  await services.savePosProduct(noLabel());
  // The refusal queues nothing and turns the protection of the inputs on, which filling in the
  // stock had not done.
  expect([intents(), page.said, dialog().open, staged().protectsInputs()]).toEqual([[], [], true, true]);
  services.closePosProductEditor();
  await vi.waitFor(() => expect(staged().protectsInputs()).toBe(false));
});

test('the keys follow the database, and say what keeps them from saving', async () => {
  const keys = () => [staged().shouldStage(), noLabel().disabled, need('#mobileProductStatus').textContent];
  staged().sync();
  expect(keys()).toEqual([false, false, '']);
  isOnline = false;
  staged().sync();
  expect(keys()).toEqual([true, false, '']);
  // With an earlier change still waiting, edits would still be staged, but the key is disabled and
  // the status line says why.
  isWaiting = true;
  staged().sync();
  expect(keys()).toEqual([true, true, expect.stringContaining('还没同步')]);
});
