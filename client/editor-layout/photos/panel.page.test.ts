/*
 * Exercises the photo panel in a page with an open editor: reading the stored photo, picking a
 * file, using the camera and uploading. The server is a mocked api and the camera is a canvas
 * stream, while pretendHidden plays the page going out of sight. Several tests hold an answer back
 * and change the product or close the editor in between, to see that late results reach nobody.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { ProductPhoto } from '../../../contract/editor';
import type { ApiOptions } from '../../core/requests/options';
import { provide } from '../../core/services';
import { element, pretendHidden } from '../../ui/page-under-test';
import { dataAddressOf } from '../pictures';
import { openEditor, photoReply, pictureFile } from './editor-under-test';
import { start } from './start';

const editor = openEditor();
const isShown = vi.fn(() => true);
const api = vi.fn<(path: string, options?: ApiOptions) => Promise<unknown>>();
// A canvas stream stands in for the camera, so the tests need neither a device nor a permission.
// It is set up before the panel starts.
Object.assign(navigator.mediaDevices, {
  getUserMedia: async () => {
    const canvas = document.createElement('canvas');
    canvas.getContext('2d')?.fillRect(0, 0, 9, 9);
    return canvas.captureStream(5);
  },
});
start();

const box = (): HTMLElement => element('#posProductImagePreview span');
const photo = (): HTMLImageElement => element('#posProductImage');
const dialog = (): Element | null => document.querySelector('.product-photo-dialog');
const key = (action: string): HTMLButtonElement => element(`[data-photo-action="${action}"]`);
const press = (selector: string): void => element(selector).click();
/**
 * The same isShown function serves as the currency test for each product, so products differ by
 * barcode alone here.
 */
const open = (barcode: string): void => window.VarnoProductPhoto?.open({ barcode }, isShown);

function pick(file: File): void {
  const input = element<HTMLInputElement>('#posProductImageInput');
  // A script can't construct a FileList directly; DataTransfer provides one that the input
  // accepts.
  const files = new DataTransfer();
  files.items.add(file);
  // Keeps the browser's own file chooser from opening when the button passes its click on to the
  // input.
  input.addEventListener('click', (event) => event.preventDefault(), { once: true });
  press('#choosePosProductImage');
  input.files = files.files;
  // Setting the files from a script fires no change event, so it is sent by hand.
  input.dispatchEvent(new Event('change'));
}

beforeEach(() => {
  window.VarnoProductPhoto?.reset();
  isShown.mockReturnValue(true);
  api.mockReset().mockResolvedValue(photoReply());
  provide({ api: <T>(path: string, options?: ApiOptions) => api(path, options) as Promise<T> });
});

// The long address has 23 characters before its data: 23 + 3,145,705 = 3,145,728, one more than
// the limit showProductPhoto works with. The damaged one begins like a JPEG and fails only when it
// is to be shown.
test.each([
  ['none is stored', '', '还没有图片'],
  ['it is no JPEG file', 'data:image/png;base64,AAAA', '图片加载失败，点击查看重试'],
  ['it is too long', `data:image/jpeg;base64,${'A'.repeat(3_145_705)}`, '图片加载失败，点击查看重试'],
  ['it is damaged', 'data:image/jpeg;base64,/9j/AAAA', '图片加载失败，点击查看重试'],
])('no photo is shown when %s, and it can be read again', async (_, image, text) => {
  api.mockResolvedValueOnce(photoReply(image));
  open('1');
  await expect.poll(() => box().textContent).toBe(text);
  api.mockResolvedValueOnce(photoReply(await dataAddressOf(await pictureFile())));
  press('#viewPosProductImage');
  await expect.poll(() => photo().checkVisibility()).toBe(true);
});

test('a photo that arrives late is not shown with the next product', async () => {
  let answer = (_: ProductPhoto): void => {};
  // The promise's executor runs at once, so answer is already the real resolver when the test goes
  // on.
  api.mockReturnValueOnce(new Promise((done) => (answer = done)));
  open('1');
  // The panel puts off its reading by a frame and a timeout. Without this wait product 1 would
  // never be read, and the held answer would go to product 2.
  await expect.poll(() => api.mock.calls.length).toBe(1);
  open('2');
  answer(photoReply(await dataAddressOf(await pictureFile())));
  await expect.poll(() => box().textContent).toBe('还没有图片');
  expect(photo().checkVisibility()).toBe(false);
});

test('a picked photo waits until the page is seen, and is dropped with its product', async () => {
  open('1');
  pretendHidden(true);
  pick(await pictureFile());
  expect(dialog()).toBeNull();
  pretendHidden(false);
  await expect.poll(() => key('use').hidden).toBe(false);

  // An open capture makes the panel busy, so opening the same barcode keeps the dialog; another
  // barcode resets the panel.
  open('1');
  expect(dialog(), 'the same product, opened anew').not.toBeNull();
  open('2');
  expect(dialog(), 'another product').toBeNull();
  pretendHidden(true);
  pick(await pictureFile());
  // The picked file still waits for the page to be seen; the change of product must forget it.
  open('3');
  pretendHidden(false);
  expect(dialog()).toBeNull();
});

test('the camera is let go when nobody sees the page, a chosen photo stays', async () => {
  open('1');
  press('#takePosProductPhoto');
  await expect.poll(() => key('shutter').disabled).toBe(false);
  // The stream is taken out while the dialog still exists, so that its track can be checked after
  // the closing.
  const { srcObject } = element<HTMLVideoElement>('.product-photo-dialog video');
  pretendHidden(true);
  expect(dialog()).toBeNull();
  expect(srcObject instanceof MediaStream && srcObject.getTracks()[0]?.readyState).toBe('ended');
  pretendHidden(false);
  pick(await pictureFile());
  await expect.poll(() => key('use').hidden).toBe(false);
  pretendHidden(true);
  expect(dialog()).not.toBeNull();
  pretendHidden(false);
});

test('who closes the editor during an upload hears nothing more of it', async () => {
  open('1');
  pick(await pictureFile());
  await expect.poll(() => key('use').hidden).toBe(false);
  let answer = (_: ProductPhoto): void => {};
  // Holding this answer back keeps the upload under way while the editor closes.
  api.mockReturnValueOnce(new Promise((done) => (answer = done)));
  key('use').click();
  await expect.poll(() => api.mock.lastCall?.[1]?.method).toBe('POST');
  key('cancel').click();
  expect(dialog(), 'an upload can not be called back').not.toBeNull();
  editor.close();
  await expect.poll(dialog).toBeNull();
  const notice = vi.fn();
  // The mock is put in place only now, so it records just the notices that follow the closing.
  provide({ notice });
  answer(photoReply());
  // Once the panel is no longer busy the late answer has been dealt with, and only then does a
  // missing notice prove anything.
  await expect.poll(() => window.VarnoProductPhoto?.busy()).toBe(false);
  expect(notice).not.toHaveBeenCalled();
  expect(photo().checkVisibility()).toBe(false);
  // The editor is shared by the whole file, so it is left open as it was found.
  editor.showModal();
});
