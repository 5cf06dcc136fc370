/*
 * Runs the panel and the confirm dialog on pictures drawn in the test, with the `api` service
 * replaced. The stub answers the photo record at once and holds other requests until `answer()` is
 * called, then returns what `job` holds at that moment. A test therefore sets `job` before it
 * calls `answer`. `open` mounts the panel with spies for both callbacks, and outcomes are polled
 * for because the work is asynchronous.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { PhotoEnhancement } from '../../../contract/editor';
import { provide } from '../../core/services';
import { element } from '../../ui/page-under-test';
import { canvasOf, dataAddressOf, jpegOf, openPicture } from '../pictures';
import type { PhotoRetouchOptions } from '../services';
import { confirm } from './confirm';
import { mount } from './panel';

let job: PhotoEnhancement;
let answer: () => void;

beforeEach(() => {
  document.body.innerHTML = '<dialog id="host"><div></div></dialog>';
  // The host is itself modal, as it is when `confirm` mounts the panel in its dialog.
  element<HTMLDialogElement>('#host').showModal();
  job = { state: 'completed', image: '', message: '' };
  // Made anew for each test, so an answer released in one doesn't carry over to the next.
  const answered = new Promise<void>((done) => (answer = done));
  provide({
    api: async <T>(path: string) => {
      if (path.endsWith('/photo')) return { gid: 7, resource: 'shop' } as T;
      await answered;
      return job as T;
    },
  });
});

/** Wider than high, its top half white and its bottom half black. */
async function photo(): Promise<Blob> {
  const { canvas, brush } = canvasOf(64, 32);
  brush.fillStyle = '#fff';
  brush.fillRect(0, 0, 64, 16);
  return jpegOf(canvas, 1);
}

async function brightnessAt(picture: Blob, x: number, y: number): Promise<number | undefined> {
  const image = await openPicture(picture);
  const { brush } = canvasOf(image.naturalWidth, image.naturalHeight);
  brush.drawImage(image, 0, 0);
  // Red alone will do, since the test photo has only black and white.
  return brush.getImageData(x, y, 1, 1).data[0];
}

const press = (name: string): void => element(`[data-retouch="${name}"]`).click();
const status = (): string | null => element('#host [role="status"]').textContent;

async function open(options: Partial<PhotoRetouchOptions> = {}) {
  const blob = await photo();
  const onSelect = vi.fn<(photo: Blob) => void>();
  const onBusy = vi.fn<(isBusy: boolean) => void>();
  const all = { blob, product: { barcode: '1' }, active: () => true, onSelect, onBusy, ...options };
  return { blob, onSelect, onBusy, end: mount(element('#host > div'), all) };
}

test('a photo is turned clockwise, and the original is still there', async () => {
  const { blob, onSelect, onBusy } = await open({ enhanceEnabled: false });
  expect(status()).toBe('照片已自动压缩，确认后保存');
  press('rotate');
  // The first press has already disabled the keys, so this one does nothing: one turn, and one
  // pair of busy calls.
  press('rotate');
  await expect.poll(() => onBusy.mock.calls).toEqual([[true], [false]]);
  const turned = onSelect.mock.lastCall?.[0] ?? blob;
  expect(await openPicture(turned)).toMatchObject({ naturalWidth: 32, naturalHeight: 64 });
  // Turned clockwise, the white top half lies on the right: of 32 columns, 28 is bright and 4 is
  // dark.
  expect(await brightnessAt(turned, 28, 32)).toBeGreaterThan(200);
  expect(await brightnessAt(turned, 4, 32)).toBeLessThan(50);
  press('original');
  expect(onSelect).toHaveBeenLastCalledWith(blob);
});

test.each([
  ['takes the place of an untouched photo', false],
  ['is only offered to who has changed the photo', true],
])('what the server has improved %s', async (_, hasTurned) => {
  const { onSelect, onBusy } = await open();
  if (hasTurned) {
    press('rotate');
    // The second call reports the end of the turn, so the server's answer can't overtake it.
    await expect.poll(() => onBusy.mock.calls.length).toBe(2);
  }
  job.image = await dataAddressOf(await photo());
  answer();
  await expect.poll(() => element('[data-retouch="enhanced"]').hidden).toBe(false);
  // One call in both cases: the improved photo taken over, or the turn alone.
  expect(onSelect).toHaveBeenCalledTimes(1);
  expect(element('[data-retouch="enhanced"]').ariaPressed).toBe(String(!hasTurned));
});

// The prefix of the last address has 23 characters, so with 2,097,130 more it is 2,097,153 long,
// one above the limit. Both completed cases carry no message, which is why the general text is
// expected.
test.each([
  ['failed', '', '服务正忙', '服务正忙'],
  ['completed', 'data:image/png;base64,AAAA', '', 'AI 没有处理成功，可以使用原图'],
  ['completed', `data:image/jpeg;base64,${'A'.repeat(2_097_130)}`, '', 'AI 没有处理成功，可以使用原图'],
] as const)('an improvement that %s without a usable photo changes nothing', async (state, image, message, told) => {
  const { onSelect } = await open();
  job = { state, image, message };
  answer();
  await expect.poll(status).toBe(told);
  expect(onSelect).not.toHaveBeenCalled();
});

test('a panel that ends takes its crop with it', async () => {
  const { onSelect, onBusy, end } = await open({ enhanceEnabled: false });
  press('crop');
  // The dialog appears only after the photo has been opened, hence the polling.
  await expect.poll(() => document.querySelector('.product-photo-crop[open]')).not.toBeNull();
  end();
  // Looked for without waiting: `end` has to remove the dialog before it returns.
  expect(document.querySelector('.product-photo-crop')).toBeNull();
  expect(onBusy).toHaveBeenLastCalledWith(false);
  expect(onSelect).not.toHaveBeenCalled();
});

test('a picture file is shown before it is used, and given up with its page', async () => {
  // An empty file fails the size test and gets the same message as one that is too large.
  await expect(confirm(new Blob([]), { active: () => true })).rejects.toThrow('不超过 20MB');
  const key = (name: string): HTMLElement | null => document.querySelector(`[data-confirm-photo="${name}"]`);
  const chosen = confirm(await photo(), { active: () => true });
  await expect.poll(() => key('use')).not.toBeNull();
  key('use')?.click();
  expect(await chosen).toMatchObject({ type: 'image/jpeg' });
  let isActive = true;
  const dropped = confirm(await photo(), { active: () => isActive });
  await expect.poll(() => key('use')).not.toBeNull();
  // No event goes with this change; the dialog's repeated check has to find it and answer null.
  isActive = false;
  expect(await dropped).toBeNull();
  expect(key('use')).toBeNull();
});
