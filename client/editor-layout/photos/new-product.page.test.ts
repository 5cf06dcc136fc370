/*
 * Runs a new product's photo through the members that startNewProductPhoto adds to
 * window.VarnoProductEditorDetails, with a mocked api giving the answers. That function returns
 * early when the details object is missing, so the object has to exist before it is called. The
 * chosen photo lives in module state shared by these tests, which is why it is cleared before each
 * one. An upload first reads the product's photo and then posts the new one; the tests make one or
 * the other step fail by queuing answers in that order.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { ProductPhotoUpload } from '../../../contract/editor';
import type { ApiOptions } from '../../core/requests/options';
import { received } from '../../core/requests/received-under-test';
import { provide } from '../../core/services';
import type { ProductEditorDetailsModule } from '../../editor/services';
import { element } from '../../ui/page-under-test';
import { openEditor, photoReply, pictureFile } from './editor-under-test';
import { startNewProductPhoto } from './new-product';

type PhotoMembers = Required<ProductEditorDetailsModule>;

openEditor();
startNewProductPhoto();
const details = window.VarnoProductEditorDetails as PhotoMembers;
const api = vi.fn<(path: string, options?: ApiOptions) => Promise<unknown>>();

const status = (): string => element('#posEditorStatus').textContent ?? '';
const isShown = (): boolean => element('#posProductImage').checkVisibility();
/**
 * Only POST calls count as uploads; the reads that come before them carry no method and are
 * dropped by the empty array.
 */
const uploads = (): ProductPhotoUpload[] =>
  api.mock.calls.flatMap(([, options]) => (options?.method === 'POST' ? [received(options.json)] : []));

beforeEach(() => {
  // Outside the create mode chooseNewProductImage throws and no pending upload is made.
  element('form').dataset.mode = 'create';
  details.reset();
  // A call without a method is a read and finds no stored photo; a call with one is answered as if
  // the photo had been written.
  api.mockReset().mockImplementation(async (_, options) => photoReply(options?.method ? 'data:image/jpeg,' : ''));
  provide({ api: <T>(path: string, options?: ApiOptions) => api(path, options) as Promise<T> });
});

/**
 * The limit is inclusive: a file of exactly 20,971,520 bytes is taken, one of 20,971,521 is
 * refused.
 */
const mostBytes = 20 * 1024 * 1024;

// An empty message in the third column means that the file is taken; otherwise it is part of the
// error expected.
test.each([
  ['a file of 20 MB', new File([new Uint8Array(mostBytes)], 'a.jpg', { type: 'image/jpeg' }), ''],
  ['a larger one', new File([new Uint8Array(mostBytes + 1)], 'a.jpg', { type: 'image/jpeg' }), '不超过 20MB'],
  ['an empty one', new File([], 'a.jpg', { type: 'image/jpeg' }), '不超过 20MB'],
  ['a photo known by its name alone', new File(['x'], 'photo.HEIC'), ''],
  ['a text', new File(['x'], 'a.txt', { type: 'text/plain' }), '请选择图片文件'],
])('%s is taken or refused', (_, file, message) => {
  const choose = () => details.chooseNewProductImage(file);
  if (message) expect(choose).toThrow(message);
  else choose();
  expect(isShown()).toBe(!message);
});

test('whoever saves the photo, it is written once, and for one product', async () => {
  details.chooseNewProductImage(await pictureFile());
  const record = await details.newProductImageRecord();
  const upload = details.captureCreatedImageSave();
  // Both callers get the very same function because the pending photo is made once and then kept.
  // That is what lets them share one upload.
  expect(details.captureCreatedImageSave()).toBe(upload);
  // The editor has closed by then.
  details.reset();
  expect(await Promise.all([upload?.('1', 'scope'), upload?.('1', 'scope')])).toEqual([true, true]);
  expect(await upload?.('1', 'scope')).toBe(true);
  expect(uploads()).toEqual([expect.objectContaining({ gid: 7, version: 2, request_id: record?.request_id })]);
  details.chooseNewProductImage(await pictureFile());
  // The queued error meets the read that precedes the upload, so no POST has gone out and the same
  // function may try again.
  api.mockRejectedValueOnce(new Error('no line'));
  const next = details.captureCreatedImageSave();
  await expect(next?.('2', 'scope')).rejects.toThrow('no line');
  // The first attempt, though it failed, has tied the photo to product 2.
  await expect(next?.('3', 'scope')).rejects.toThrow('另一件商品');
  expect(await next?.('2', 'scope'), 'nothing had been written').toBe(true);
});

test('a photo that is there already is never replaced', async () => {
  details.chooseNewProductImage(await pictureFile());
  // The first answer is the read: it already holds an image, so the upload stops before its POST.
  api.mockResolvedValueOnce(photoReply('data:image/jpeg;base64,AAAA'));
  await expect(details.captureCreatedImageSave()?.('1', 'scope')).rejects.toThrow('已经有图片');
  expect(uploads()).toEqual([]);
});

test('after a lost answer the photo can be neither sent, replaced nor removed', async () => {
  details.chooseNewProductImage(await pictureFile());
  const restore = details.captureDraft();
  const upload = details.captureCreatedImageSave();
  // The read succeeds and the POST gets no answer, so nobody can tell whether the photo was
  // stored.
  api.mockResolvedValueOnce(photoReply()).mockRejectedValueOnce(new Error('no answer'));
  await expect(upload?.('1', 'scope')).rejects.toThrow('no answer');
  await expect(upload?.('1', 'scope')).rejects.toThrow('不再重复上传');
  expect(uploads()).toHaveLength(1);
  const other = await pictureFile();
  expect(() => details.chooseNewProductImage(other)).toThrow('上次图片保存结果未确认，请重新打开商品核对');
  element('#removePosProductImage').click();
  expect([status(), isShown()]).toEqual([expect.stringContaining('不能在这里移除'), true]);
  details.reset();
  expect(isShown()).toBe(false);
  restore(() => true);
  expect(isShown()).toBe(true);
});

test('the photo of a kept draft comes back under its own id', async () => {
  details.chooseNewProductImage(await pictureFile());
  const record = await details.newProductImageRecord();
  if (!record) throw new Error('The photo has no record.');
  details.reset();
  const kept = { ...record, request_id: 'kept-0001' };
  // Each variant breaks one check alone: the type, the beginning of the JPEG data, or the id,
  // which has a space and only three characters.
  for (const damaged of [{ type: 'image/png' }, { data_url: 'data:image/jpeg;base64,AAAA' }, { request_id: 'a b' }]) {
    await expect(details.restoreNewProductImage({ ...kept, ...damaged })).rejects.toThrow('本机照片资料无效');
  }
  // The record is valid but its product is no longer current, so it is dropped without an error.
  await details.restoreNewProductImage(kept, () => false);
  expect(isShown()).toBe(false);
  await details.restoreNewProductImage(kept);
  expect(await details.newProductImageRecord()).toEqual(kept);
  await details.captureCreatedImageSave()?.('1', 'scope');
  expect(uploads()[0]?.request_id).toBe('kept-0001');
});
