/*
 * Tests choosing, cropping, saving and removing an account picture in a real browser, with the
 * page's own markup and styles. Only the requests, the notices and the reload of the account are
 * replaced by mocks. The conversion request is answered with a picture that is red above and blue
 * below, so that `colours` can tell from three points of the canvas which part of it is in view.
 * Saving goes through the same mock, and `sentTo` picks out what was sent to a path.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { largestPhoto, teamPaths } from '../../../contract/team';
import type { ApiOptions } from '../../core/requests/options';
import { provide } from '../../core/services';
import { centreOf, element, mouse, touch } from '../../ui/page-under-test';
import dialogs from './dialogs.html?raw';
import editor from './editor.html?raw';
import { startAccountPicture } from './start';
import '../../ui/look/tokens.css';
import './panel.css';

const api = vi.fn<(path: string, options?: ApiOptions) => Promise<unknown>>();
const notice = vi.fn();
const loadAccount = vi.fn(async () => {});

/** The upper half is red, the lower one blue. */
async function picture(width = 400, height = 800): Promise<Blob> {
  const canvas = new OffscreenCanvas(width, height);
  const pen = canvas.getContext('2d');
  // The index gives the upper edge: for a height of 800, red starts at 0 and blue at 400.
  for (const [half, colour] of ['red', 'blue'].entries()) {
    if (pen) pen.fillStyle = colour;
    pen?.fillRect(0, (half * height) / 2, width, height / 2);
  }
  return canvas.convertToBlob({ type: 'image/png' });
}

/**
 * A new response for each call, because a response body can be read only once.
 */
const converted = async (blob = picture()): Promise<Response> => new Response(await blob);
const canvas = (): HTMLCanvasElement => element('#avatarCropCanvas');
const isOpen = (): boolean => element<HTMLDialogElement>('#avatarCropDialog').open;
const zoom = (): number => Number(element<HTMLInputElement>('#avatarCropZoom').value);
const key = (selector: string): HTMLButtonElement => element(selector);
const isReady = (): boolean => !key('#saveProfileAvatar').disabled && !element('#avatarCropReady').hidden;
/**
 * A call to another path gives an empty list, which `flatMap` removes; so does a call without
 * options.
 */
const sentTo = (path: string): ApiOptions[] =>
  api.mock.calls.flatMap(([to, options]) => (to === path && options) || []);

/** At the top, in the middle and at the bottom of the square. */
function colours(place: HTMLCanvasElement | OffscreenCanvas = canvas()): string {
  const pen = place.getContext('2d') as CanvasRenderingContext2D;
  // A picture of 400 by 800 that fills the square of 512 is 1024 high, and centred it changes
  // colour at 256. Rows 4 and 250 are then red and row 508 is blue. Row 250 stays clear of the
  // border itself.
  const names = [4, 250, 508].map((y) => {
    const [red = 0, , blue = 0, opaque] = pen.getImageData(256, y, 1, 1).data;
    // An alpha of 0 means that nothing is drawn there, which is how a cleared canvas is told from
    // a coloured one.
    if (!opaque) return 'none';
    return red > blue ? 'red' : 'blue';
  });
  return names.join(' ');
}

function choose(file: File): void {
  const field = element<HTMLInputElement>('#profileAvatarFile');
  // A file input takes only a FileList, and a DataTransfer is a way to build one. Setting it from
  // a script fires no event, so the change event is sent by hand.
  const files = new DataTransfer();
  files.items.add(file);
  field.files = files.files;
  field.dispatchEvent(new Event('change'));
}

/**
 * The empty type is deliberate: such a file can be known as a photo only by its name.
 */
const photo = (name = 'IMG_2041.HEIC', type = ''): File => new File(['photo'], name, { type });

async function beginCrop(): Promise<void> {
  choose(photo());
  await expect.poll(colours).toBe('red red blue');
}

async function finishCrop(): Promise<void> {
  await beginCrop();
  key('#confirmAvatarCrop').click();
  await expect.poll(isReady).toBe(true);
}

// The page is built anew before `startAccountPicture`, which has to find the elements. Requests
// other than the conversion are answered with null, which counts as a successful save.
beforeEach(() => {
  document.body.innerHTML = editor + dialogs;
  api.mockReset().mockImplementation(async (path) => (path === teamPaths.convertAvatar ? converted() : null));
  notice.mockReset();
  loadAccount.mockClear();
  provide({ api: <T>(path: string, options?: ApiOptions) => api(path, options) as Promise<T>, notice, loadAccount });
  startAccountPicture();
});

test.each([
  ['a text', new File(['hola'], 'precios.txt', { type: 'text/plain' }), /请选择/],
  ['one byte too much', new File([new Uint8Array(largestPhoto + 1)], 'a.jpg'), /10 MB/],
])('%s never leaves the device', (_, file, words) => {
  choose(file);
  expect(notice).toHaveBeenCalledWith(expect.stringMatching(words), true);
  // The input is expected to be empty afterwards, as a browser sends no change event when the same
  // file is chosen twice in a row.
  expect([isOpen(), api.mock.calls, element<HTMLInputElement>('#profileAvatarFile').value]).toEqual([false, [], '']);
});

test('a photo of exactly 10 MB is taken, also one that only its name tells to be a photo', async () => {
  // The file holds nothing but zeros. That is enough, because the mock answers with its own
  // picture whatever is sent.
  choose(new File([new Uint8Array(largestPhoto)], 'IMG_1.HEIC'));
  await expect.poll(colours).toBe('red red blue');
});

test.each<[string, () => Promise<unknown>]>([
  ['an empty answer', async () => new Response('', { headers: { 'Content-Type': 'image/jpeg' } })],
  ['a page of the café’s network', async () => new Response('<html>', { headers: { 'Content-Type': 'text/html' } })],
  ['a damaged picture', async () => new Response('x', { headers: { 'Content-Type': 'image/jpeg' } })],
  ['a refusal', () => Promise.reject(new Error('读不了这张图片'))],
])('%s closes the dialog and says so', async (_, answer) => {
  api.mockImplementation(answer);
  choose(photo());
  // The dialog is open before the answer has come, so a failure has to close it again.
  expect(isOpen()).toBe(true);
  await vi.waitFor(() => expect(notice).toHaveBeenCalledWith(expect.stringContaining('读不了这张图片'), true));
  expect(isOpen()).toBe(false);
});

test('of two photos chosen one after the other only the second counts, whichever comes first', async () => {
  let answerFirst = (_: Response): void => {};
  // Only the first conversion is held back; the second gets the usual answer and is on the canvas
  // before the first one arrives. The release of a blob address is awaited as the sign that the
  // late answer has been dealt with.
  api.mockReturnValueOnce(new Promise((resolve) => (answerFirst = resolve)));
  choose(photo('first.jpg'));
  await beginCrop();
  const release = vi.spyOn(URL, 'revokeObjectURL');
  answerFirst(await converted(picture(800, 100)));
  await vi.waitFor(() => expect(release).toHaveBeenCalledWith(expect.stringContaining('blob:')));
  expect(colours()).toBe('red red blue');
});

test('two fingers enlarge the picture up to three times, and a third one does nothing', async () => {
  await beginCrop();
  const { x, y } = centreOf(canvas());
  const fingers = (apart: number) => [
    { x: x - apart, y },
    { x: x + apart, y },
  ];
  // The fingers go from 40 to 60 pixels apart, and 60 / 40 gives a zoom of 1.5. Moving the third
  // finger from below to above leaves that as it is. At 240 pixels apart the ratio would be 6, so
  // the zoom stops at 3.
  await touch(...fingers(20));
  await touch(...fingers(30));
  await expect.poll(zoom).toBeCloseTo(1.5, 1);
  const third = { x, y: y + 60 };
  await touch(...fingers(30), third);
  await touch(...fingers(30), { x, y: y - 60 });
  await expect.poll(zoom).toBeCloseTo(1.5, 1);
  await touch(...fingers(120), third);
  await expect.poll(zoom).toBe(3);
  await touch();
  expect(canvas().classList.contains('dragging')).toBe(false);
});

test('the mouse moves the picture as far as it covers the square, the wheel and the keys enlarge it', async () => {
  await beginCrop();
  const { x, y } = centreOf(canvas());
  // At zoom 1 the picture is 1024 high in a square of 512, so it can move 256 up or down from the
  // middle. At the upper end only the blue half is in view.
  await mouse('mousePressed', { x, y });
  await mouse('mouseMoved', { x, y: y - 220 });
  await mouse('mouseReleased', { x, y: y - 220 });
  await expect.poll(colours).toBe('blue blue blue');

  const wheel = new WheelEvent('wheel', { deltaY: -100, cancelable: true });
  canvas().dispatchEvent(wheel);
  expect([zoom(), wheel.defaultPrevented]).toEqual([1.08, true]);
  // Three steps back after a single step forward would lead below 1, where the picture no longer
  // covers the square, so the zoom has to stop at 1.
  for (let turn = 0; turn < 3; turn += 1) canvas().dispatchEvent(new WheelEvent('wheel', { deltaY: 100 }));
  expect(zoom()).toBe(1);

  canvas().focus();
  // Two plus keys lead to 1.16, and forty arrow presses are more than the way to the edge, where
  // only red is left.
  await userEvent.keyboard(`++${'{ArrowDown}'.repeat(40)}`);
  expect([zoom(), colours()]).toEqual([1.16, 'red red red']);
});

test('what was cut out is saved as it was seen, and kept when that fails', async () => {
  await finishCrop();
  expect(isOpen()).toBe(false);
  // Set after the cut is finished, since the conversion uses the same mock and would otherwise
  // take this failure.
  api.mockRejectedValueOnce(new Error('服务器正忙'));
  key('#saveProfileAvatar').click();
  await vi.waitFor(() => expect(notice).toHaveBeenCalledWith('服务器正忙', true));
  expect(isReady()).toBe(true);

  key('#saveProfileAvatar').click();
  await vi.waitFor(() => expect(loadAccount).toHaveBeenCalled());
  expect(isReady()).toBe(false);
  // The first request is the one that failed, so the second is looked at. Its file is decoded and
  // drawn into a square of 512 to be read at the same three points as the canvas.
  const [, saved] = sentTo(teamPaths.avatar);
  const file = saved?.body instanceof FormData ? saved.body.get('file') : null;
  const seen = new OffscreenCanvas(512, 512);
  if (file instanceof File) seen.getContext('2d')?.drawImage(await createImageBitmap(file), 0, 0);
  expect(colours(seen)).toBe('red red blue');
});

test('a photo that is cut out while another one is being saved is still to be saved', async () => {
  await finishCrop();
  let answer = (): void => {};
  // The answer to the save is held back while a second photo is cut out. When it comes, it may
  // clear only the picture that it belongs to, so the save key has to stay enabled.
  api.mockReturnValueOnce(new Promise((resolve) => (answer = () => resolve(null))));
  key('#saveProfileAvatar').click();
  await finishCrop();
  answer();
  await vi.waitFor(() => expect(loadAccount).toHaveBeenCalled());
  expect(isReady()).toBe(true);
});

test('a cancelled cut leaves nothing to save', async () => {
  // The first cut is finished and ready to save, then a second is begun and cancelled with Escape.
  // Neither may be left: the key is disabled and the canvas is empty.
  await finishCrop();
  await beginCrop();
  await userEvent.keyboard('{Escape}');
  expect([isOpen(), isReady(), colours()]).toEqual([false, false, 'none none none']);
});

const options = (): HTMLButtonElement[] => [...document.querySelectorAll<HTMLButtonElement>('[data-avatar-id]')];
const pressed = (): (string | undefined)[] =>
  options().flatMap((option) => (option.ariaPressed === 'true' ? option.dataset.avatarId : []));

test('one of the drawings is chosen anew each time', async () => {
  key('#openDefaultAvatars').click();
  expect([options().length, key('#saveDefaultAvatar').disabled]).toEqual([104, true]);
  // A click between the drawings chooses nothing. Of two drawings clicked in turn only the later
  // stays pressed, and closing the dialog without saving forgets it.
  element('#defaultAvatars h3').click();
  expect(pressed()).toEqual([]);
  for (const id of ['fruit-011', 'animal-003']) key(`[data-avatar-id="${id}"]`).click();
  expect(pressed()).toEqual(['animal-003']);
  key('[data-close-default-avatars]').click();
  key('#openDefaultAvatars').click();
  expect([pressed(), key('#saveDefaultAvatar').disabled]).toEqual([[], true]);

  key('[data-avatar-id="shop-027"]').click();
  key('#saveDefaultAvatar').click();
  await vi.waitFor(() => expect(loadAccount).toHaveBeenCalled());
  expect(sentTo(teamPaths.defaultAvatar)).toMatchObject([{ method: 'POST', json: { avatar_id: 'shop-027' } }]);
  expect(element<HTMLDialogElement>('#defaultAvatarDialog').open).toBe(false);
});

test('drawings that can’t be loaded aren’t offered, and come back with the network', async () => {
  key('#openDefaultAvatars').click();
  // The error events are sent by hand to each image, which stands in for a lost network. Opening
  // the dialog again has to bring back all 104.
  for (const image of document.querySelectorAll('#defaultAvatars img')) image.dispatchEvent(new Event('error'));
  expect(options()).toEqual([]);
  key('[data-close-default-avatars]').click();
  key('#openDefaultAvatars').click();
  expect(options().length).toBe(104);
});

test('the letter comes back when the picture is removed', async () => {
  key('#openDefaultAvatars').click();
  key('#removeProfileAvatar').click();
  await vi.waitFor(() => expect(loadAccount).toHaveBeenCalled());
  // Removing sends DELETE to the same path that saving uses, and the key can be pressed again
  // afterwards.
  expect([sentTo(teamPaths.avatar)[0]?.method, key('#removeProfileAvatar').disabled]).toEqual(['DELETE', false]);
});
