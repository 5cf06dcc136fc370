/*
 * Drives the review dialog through its real controls, with the server and the queue replaced by
 * fakes. openReview gets a creation whose result is unknown; its api stub records the options it
 * was sent and answers with `reply`, its context reads `place`, and onPrepare stands where the
 * chosen request would be handed on. The tests change these shared variables before or while the
 * dialog is open, then read the status line, the buttons and whether the dialog is still in the
 * page.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { ApiOptions } from '../../core/requests/options';
import { element } from '../../ui/page-under-test';
import type { ExistingReviewRecord, ProductSaveJob, SaveRequest } from '../queue/job';
import type { SaveQueueContext } from '../services';
import { openReview, type ReviewOptions } from './open';

const identity = '["1","7"]';
const body = { name: 'YERBA', retail_price: 12, request_id: 'single-1' };
const job = {
  id: 'single-1',
  identity,
  scope: 'here',
  barcode: '779',
  name: 'YERBA',
  mode: 'create',
  state: 'unknown',
  request: { url: '/api/pos-products', method: 'POST', body } as unknown as SaveRequest,
  followups: {},
  progress: { existing_product_review: true },
} as ProductSaveJob;

const product = { barcode: '779', gid: 5, name: 'MATE', retail_price: 10, updated_at: '2026-03-12T12:00:00Z' };
let reply: object;
let place: SaveQueueContext;
let asked: ApiOptions[];
const onPrepare = vi.fn(async (_review: ExistingReviewRecord): Promise<unknown> => undefined);

const open = (options: Partial<ReviewOptions> = {}): Promise<HTMLDialogElement> =>
  openReview(job, {
    api: async <T>(_path: string, sent: ApiOptions = {}): Promise<T> => {
      asked.push(sent);
      return reply as T;
    },
    // A function, not a value: a test can replace `place` while the dialog is open and the next
    // read sees the new one.
    context: () => place,
    allowDraftFallback: true,
    draftLines: ['零售价：12'],
    onPrepare,
    ...options,
  });

const save = () => element<HTMLButtonElement>('[data-review-save]');
const tick = (selector: string) => element<HTMLInputElement>(selector).click();

beforeEach(() => {
  // Some tests end with their dialog still in the page, so it is removed before the next one looks
  // for the same selectors.
  for (const dialog of document.querySelectorAll('dialog')) dialog.remove();
  // Forgets the calls but keeps what onPrepare does, so each test counts its own calls only.
  vi.clearAllMocks();
  asked = [];
  place = { identity, scope: 'here', editorScope: 'scope', online: true };
  reply = {
    database_resource_id: '7',
    barcode: '779',
    product,
    details: { gid: 5, resource: '7', version: 3 },
    save_ready: true,
    permissions: ['edit_product'],
    purchase_context: { state: 'verified', purchase: null },
  };
});

test('only what the user chose changes the product, once he has said that it is the same', async () => {
  const dialog = await open();
  expect(asked).toEqual([{ productSaveScopeKey: 'scope', preserveDatabaseSessionOnForbidden: true }]);
  tick('[data-review-field="retail_price"]');
  // Choosing a field is not enough; the key stays disabled until the confirmation is ticked as
  // well.
  expect(save().disabled).toBe(true);
  tick('[data-review-confirm]');
  save().click();
  // The second click comes before the first has been dealt with, and onPrepare must still run just
  // once.
  save().click();
  await vi.waitFor(() => expect(dialog.isConnected).toBe(false));
  expect(onPrepare).toHaveBeenCalledOnce();
  const sent = onPrepare.mock.calls[0]?.[0].request.body;
  // The names differ too (YERBA against MATE), but only the ticked price is sent, together with
  // the timestamp of the product it was compared with.
  expect(sent?.product).toEqual({ retail_price: 12, expected_updated_at: product.updated_at });
  // The old id `single-1` can't match: at least 20 characters have to follow the prefix.
  expect(sent?.request_id).toMatch(/^single-[\w-]{20,73}$/);
});

test('a shop that was left in between gets nothing, and the user may choose again', async () => {
  await open();
  tick('[data-review-field="name"]');
  tick('[data-review-confirm]');
  place = { ...place, scope: 'elsewhere' };
  save().click();
  await vi.waitFor(() => expect(element('.save-review-status').textContent).toContain('已变化'));
  // Unlike a refusal by the queue, this leaves the save key usable.
  expect([onPrepare.mock.calls.length, save().disabled]).toEqual([0, false]);
});

test('once the queue was asked, only closing is left', async () => {
  onPrepare.mockRejectedValueOnce(new Error('手机存储已满'));
  await open();
  tick('[data-review-field="name"]');
  tick('[data-review-confirm]');
  save().click();
  await vi.waitFor(() => expect(element('.save-review-status').textContent).toBe('手机存储已满'));
  const close = element<HTMLButtonElement>('[data-review-close]');
  expect([save().disabled, close.disabled]).toEqual([true, false]);
});

test.each<[shown: string, change: () => void]>([
  [
    '没有连上商品数据库',
    () => {
      place = { ...place, online: false };
    },
  ],
  [
    '身份尚未核实',
    () => {
      // The job asks for 779 and the answer names 780, so the two are not compared.
      reply = { ...reply, product: { ...product, barcode: '780' } };
    },
  ],
])('without the product to compare, the phone’s input is shown alone: %s', async (shown, change) => {
  change();
  const dialog = await open();
  expect(dialog.textContent).toContain(shown);
  expect(dialog.textContent).toContain('零售价：12');
  expect(dialog.querySelector('[data-review-save]')).toBeNull();
});

test('the way back into the editor closes the page, unless it fails', async () => {
  const onEdit = vi.fn(async () => {});
  // Only the first click fails; the second reaches the default implementation and closes the
  // dialog.
  onEdit.mockRejectedValueOnce(new Error('请先关闭正在编辑的商品'));
  const dialog = await open({ readOnly: true, onEdit });
  const edit = element<HTMLButtonElement>('[data-review-edit]');
  edit.click();
  await vi.waitFor(() => expect(element('.save-review-status').textContent).toContain('请先关闭'));
  edit.click();
  await vi.waitFor(() => expect(dialog.isConnected).toBe(false));
});
