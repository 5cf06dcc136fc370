/*
 * Opens product creations that wait in the phone's save queue and checks what the editor shows,
 * which keys work and what gets sent. Each test builds a job with creation, and open puts it into
 * rows before the view is asked for it. The stubbed queue hands out rows and the retry mock, so no
 * real queue is involved.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { services } from '../../../core/services';
import { startCreateView } from '../../../saving/pending-saves/create-view';
import { barcode, context, identity, jobOf } from '../../../saving/pending-saves/job-under-test';
import type { ProductSaveJob, SaveRequest } from '../../../saving/queue/job';
import type { SaveOutcome } from '../../../saving/queue/services';
import { pretendHost } from '../../../ui/page-under-test';
import { dialog, field, need, openEditorPage, status } from './editor-under-test';

const body = { name: 'YERBA', category_code: '99', unit_code: '1', retail_price: 3190.5, print_label: true };
/**
 * The changes are spread last and replace any part of the job. In the snapshot the price is the
 * typed text 3.190,50, in the request the number 3190.5.
 */
const creation = (changes: Partial<ProductSaveJob> = {}): ProductSaveJob =>
  jobOf({
    mode: 'create',
    state: 'failed',
    request: { url: '', method: 'POST', body } as unknown as SaveRequest,
    snapshot: [
      { name: 'retail_price', id: '', value: '3.190,50', checked: false },
      { name: 'barcode', id: '', value: '1', checked: false },
    ],
    ...changes,
  });

const key = (id: string) => need<HTMLButtonElement>(`#${id}`);
/**
 * True means the key can be pressed; [false, true] leaves only the second one.
 */
const keys = () => ['savePrintContinueScan', 'saveAndQueuePosProduct'].map((id) => !key(id).disabled);
const retry = vi.fn(async (): Promise<SaveOutcome> => ({ ok: true }));
let rows: ProductSaveJob[];

beforeEach(() => {
  vi.clearAllMocks();
  pretendHost('VarnoAndroid/3.0');
  openEditorPage({ productSaveQueueContext: () => context, cachedPosProductMetadata: () => null });
  startCreateView();
  rows = [];
  // The engine reads rows through a function, so it gives out the array that open assigns later.
  vi.stubGlobal('VarnoProductSaveQueueUI', { engine: { rows: () => rows, retry } });
});
afterEach(() => {
  if (dialog().open) services.closePosProductEditor();
  vi.unstubAllGlobals();
  pretendHost();
});

async function open(job: ProductSaveJob): Promise<void> {
  rows = [job];
  await services.openQueuedProductCreate(job);
}

test('a waiting creation is shown as it was typed, and can only be sent again', async () => {
  await open(creation());
  expect(status()).toBe('新建失败。当前显示手机暂存的商品资料。');
  const shown = ['name', 'barcode', 'retail_price', 'category_code'].map((name) => field(name).value);
  // The price is the snapshot's text, name and category come from the request, and the barcode is
  // not the snapshot's 1.
  expect(shown).toEqual(['YERBA', barcode, '3.190,50', '99']);
  expect([field('name').readOnly, field('category_code').disabled, keys()]).toEqual([true, true, [false, true]]);
  // A click on a disabled button fires no event, so retry must stay untouched.
  key('savePrintContinueScan').click();
  expect(retry).not.toHaveBeenCalled();
  key('saveAndQueuePosProduct').click();
  await vi.waitFor(() => expect(dialog().open).toBe(false));
  expect(retry).toHaveBeenCalledWith('single-1');
});

test('nothing of the view stays in the editor', async () => {
  await open(creation());
  key('cancelPosProductEditor').click();
  await vi.waitFor(() => expect(dialog().open).toBe(false));
  // The same dialog now shows a stored product, so any lock or mark left behind would be seen
  // here.
  await services.openPosProductEditor(barcode);
  expect([field('name').readOnly, field('category_code').disabled, keys()]).toEqual([false, false, [true, true]]);
  expect(need('#posProductEditForm').dataset.queuedCreatePreview).toBeUndefined();
});

test('what the database refuses again stays on screen, with the reason', async () => {
  // Only the next retry fails.
  retry.mockResolvedValueOnce({ ok: false, error: new Error('价格太低') });
  await open(creation());
  await expect(services.submitQueuedProductCreate(key('saveAndQueuePosProduct'))).rejects.toThrow('价格太低');
  expect([dialog().open, keys()]).toEqual([true, [false, true]]);
});

test('a creation that is being corrected has no key that sends it as it was', async () => {
  await open(creation({ state: 'editing' }));
  expect(keys()).toEqual([false, false]);
});

// An edit job given to the creation view gets the same message as a job of another identity.
test.each<[message: string, job: Partial<ProductSaveJob>]>([
  ['账号或商品数据库已切换', { identity: identity.replace('1', '2') }],
  ['账号或商品数据库已切换', { mode: 'edit' }],
  ['手机暂存的商品资料无法读取', { barcode: '' }],
])('%s', async (message, changes) => {
  await expect(open(creation(changes))).rejects.toThrow(message);
  expect(dialog().open).toBe(false);
});
