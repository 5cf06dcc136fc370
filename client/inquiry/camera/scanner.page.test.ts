/*
 * Opens, reads and closes the scanner as a user would, then checks whether the panel shows,
 * whether a stream still runs and what the caller was told. A test starts with a working camera
 * and an empty list of streams, and afterwards the scanner is closed. The page itself is built
 * once, so what a test changes in its markup is still there for the next one.
 */
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { services } from '../../core/services';
import { element, nextFrame, pretendHidden } from '../../ui/page-under-test';
import {
  camera,
  cameras,
  closeScanner,
  getUserMedia,
  inquiry,
  isOn,
  isOpen,
  openScannerPage,
  putCameraBack,
  read,
} from './scanner-under-test';
import type { ScanOptions, ScanTarget } from './services';

const open = (target?: ScanTarget, options?: ScanOptions): Promise<boolean> =>
  services.openBarcodeScanner(target, options);

beforeAll(openScannerPage);
beforeEach(putCameraBack);
afterEach(closeScanner);

// The blanks around the second code must be gone by the time it stands in the search field.
test('a code closes the scanner and looks for its product; one that no product has does nothing', async () => {
  expect(await open()).toBe(true);
  expect([isOpen(), isOn()]).toEqual([true, true]);
  expect(await read('12345')).toBe(false);
  expect(await read(' 7793017017545 ')).toBe(true);
  expect([isOpen(), isOn()]).toEqual([false, false]);
  expect(element<HTMLInputElement>('#globalSearchInput').value).toBe('7793017017545');
  expect(inquiry.runInquirySearch).toHaveBeenCalledOnce();
});

test('one purpose has the scanner at a time, and asking twice opens it once', async () => {
  // All three calls are made before anything is awaited. The first sets the phase and the opening
  // promise at once, the second gets that same promise, and the third is refused because its
  // target differs. So the camera is asked for once.
  const openings = [open(), open(), open('label')];
  expect(await Promise.all(openings)).toEqual([true, true, false]);
  expect([getUserMedia.mock.calls.length, window.VarnoBarcodeScanner?.target()]).toEqual([1, 'inquiry']);
});

test('nobody scans on a page that can’t be seen', async () => {
  pretendHidden(true);
  expect(await open()).toBe(false);
  pretendHidden(false);
  expect(getUserMedia).not.toHaveBeenCalled();
});

const press = (key: string): void => {
  document.activeElement?.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }));
};
/**
 * Only the two ends of the gesture are sent, both for the same primary pointer, so start and end
 * alone decide what it means.
 */
const swipe = ([startX, startY]: number[], [endX, endY]: number[]): void => {
  const finger = { isPrimary: true, pointerId: 7, bubbles: true };
  const panel = element('#barcodeScannerDialog');
  panel.dispatchEvent(new PointerEvent('pointerdown', { ...finger, clientX: startX, clientY: startY }));
  panel.dispatchEvent(new PointerEvent('pointerup', { ...finger, clientX: endX, clientY: endY }));
};

// The ways to close differ, but each must have the same result: the panel hidden, the stream
// stopped and onClose told exactly once. The two swipes start 15 and 5 pixels from their edge and
// go 80 and 85 pixels inward; the first also drifts 20 down, which is still allowed.
test.each([
  ['the close key', () => element('#closeBarcodeScanner').click()],
  ['Escape', () => press('Escape')],
  ['the phone’s back key', () => void window.VarnoBarcodeScanner?.handleBack()],
  ['a finger from the left edge', () => swipe([15, 300], [95, 320])],
  ['a finger from the right edge', () => swipe([innerWidth - 5, 300], [innerWidth - 90, 300])],
  ['hiding the page', () => pretendHidden(true)],
  ['leaving the page', () => window.dispatchEvent(new Event('pagehide'))],
  ['losing the camera', () => cameras[0]?.getTracks()[0]?.dispatchEvent(new Event('ended'))],
])('%s closes the scanner and frees the camera', async (_, close) => {
  const onClose = vi.fn();
  await open('label', { onClose });
  close();
  // Needed after the row that hides the page, and harmless for the others. It comes before the
  // check, so that a failure there doesn't leave a hidden page on which no later test could open
  // the scanner.
  pretendHidden(false);
  expect([isOpen(), isOn(), onClose.mock.calls.length]).toEqual([false, false, 1]);
});

// Each row misses by one thing. The first goes 170 pixels across but starts 30 from the edge; the
// second starts at 10 and goes 90 across but 100 down; the third starts at 10 but gets only 50
// across.
test.each([
  ['that begins on the picture', [30, 300], [200, 300]],
  ['that goes down', [10, 100], [100, 200]],
  ['that turns back', [10, 300], [60, 300]],
])('a finger %s leaves the scanner open', async (_, from, to) => {
  await open();
  swipe(from, to);
  expect(isOpen()).toBe(true);
});

test('the scanner closes with the dialog that it was opened from, and alone when that is asked to close', async () => {
  const dialog = element<HTMLDialogElement>('#labels');
  const button = element('#labels button');
  dialog.showModal();
  await open('label', { button });
  // A modal dialog makes everything outside it inert, so the panel has to stand inside the dialog
  // to be seen and tapped.
  expect(dialog.contains(element('#barcodeScannerDialog'))).toBe(true);
  // dispatchEvent gives false when a listener has prevented the default. A cancel event made by a
  // script doesn't close a dialog by itself, so this result is what shows that the scanner kept
  // the request from the dialog.
  const isTaken = !dialog.dispatchEvent(new Event('cancel', { cancelable: true }));
  expect([isTaken, dialog.open, isOpen()]).toEqual([true, true, false]);

  await open('label', { button });
  dialog.close();
  // The scanner watches its container with a MutationObserver, which reports only after the
  // running code has finished, so the result can't be checked right after close().
  await nextFrame();
  expect([isOpen(), isOn()]).toEqual([false, false]);
});

test('a question that is asked over the camera closes first', async () => {
  const question = element<HTMLDialogElement>('#labels');
  await open();
  question.showModal();
  // A key event made by a script doesn't close the dialog, so the test closes it by hand and sends
  // the same key again. The first press must leave the scanner alone, the second must close it.
  const press = (): boolean => question.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true }));
  press();
  expect(isOpen()).toBe(true);
  question.close();
  press();
  expect(isOpen()).toBe(false);
});

test('who has opened something else while the camera was starting isn’t followed by it', async () => {
  const dialog = element<HTMLDialogElement>('#labels');
  // The camera has been asked for but hasn't answered when the dialog opens. Whether something
  // covers the page is asked only after the first picture, so the stream does start and must be
  // stopped again before the opening gives false.
  const opening = open();
  dialog.showModal();
  expect([await opening, isOn()]).toEqual([false, false]);
  dialog.close();
});

test('the back key closes the scanner alone; who opens it again at once waits for that step', async () => {
  const others = vi.fn();
  window.addEventListener('popstate', others);
  await open();
  // The second opening must wait for the first one's step back. That step leaves an entry ahead,
  // which the new scanner's entry replaces, so the length stays the same; a step that came late
  // would take the new entry away instead.
  const entries = history.length;
  services.stopBarcodeScanner();
  expect(await open()).toBe(true);
  expect([isOpen(), history.length]).toEqual([true, entries]);

  history.back();
  await vi.waitFor(() => expect(isOpen()).toBe(false));
  window.removeEventListener('popstate', others);
  // Neither step back may reach the page's other popstate listeners, and the entry that is left is
  // the one from before the scanner, which has no state.
  expect([others.mock.calls.length, history.state]).toEqual([0, null]);
});

test.each([
  ['NotAllowedError', '允许柏砚使用摄像头'],
  ['NotFoundError', '没有找到摄像头'],
  ['NotReadableError', '占用'],
])('a start that fails with %s says so where it was asked for, until the next try', async (name, words) => {
  // Only the next request fails; the one after it gets the canvas camera again, which is why the
  // second opening works.
  getUserMedia.mockRejectedValueOnce(new DOMException('', name));
  expect(await open()).toBe(false);
  const line = element('#cameraStatus');
  expect([line.textContent, line.checkVisibility()]).toEqual([expect.stringContaining(words), true]);
  expect(window.VarnoBarcodeScanner?.diagnostics().at(-1)).toMatchObject({ errorStage: 'request', errorName: name });
  expect(await open()).toBe(true);
  // The next try hides the line by its class and leaves its text, so visibility is checked here
  // and not the content.
  expect(line.checkVisibility()).toBe(false);
});

test('who can’t see that line is told by a toast', async () => {
  getUserMedia.mockRejectedValueOnce(new DOMException('', 'NotFoundError'));
  const inquiryPage = element('#priceSearch');
  // The target "label" has no status line of its own and falls back on the one in this section.
  // With the section hidden, the message is written there but can't be seen.
  inquiryPage.hidden = true;
  await open('label');
  inquiryPage.hidden = false;
  expect(inquiry.notice).toHaveBeenCalledWith(expect.stringContaining('没有找到摄像头'), true);
});

test('a camera that is allowed too late goes off at once', async () => {
  // Only the timeouts are faked: frames must go on as usual, because nextFrame is awaited below.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  let allow = (): void => {};
  // The request stays unanswered until the test calls `allow`, long after the opening has given up
  // at 15 seconds. The stream that then arrives belongs to no scanner and has to be stopped by the
  // code that asked for it.
  getUserMedia.mockImplementationOnce(async () => {
    await new Promise<void>((answered) => {
      allow = answered;
    });
    return camera();
  });
  const opening = open();
  await vi.advanceTimersByTimeAsync(15_000);
  expect(await opening).toBe(false);
  expect(element('#cameraStatus').textContent).toContain('超时');
  allow();
  await vi.waitFor(() => expect(cameras).toHaveLength(1));
  // The stream is in the list before the code that waits for it has had its turn to stop it, hence
  // one more frame.
  await nextFrame();
  expect(isOn()).toBe(false);
});

test('a remembered camera that is gone is forgotten, and the one at the back serves', async () => {
  localStorage.setItem('varno-scanner-camera-v1', 'old');
  // This is the browser's answer when no camera has the exact id that was asked for. The scanner
  // must then ask again without the id, and drop it from storage so that the next start doesn't
  // fail on it first.
  getUserMedia.mockRejectedValueOnce(new DOMException('', 'OverconstrainedError'));
  expect(await open()).toBe(true);
  const asked = getUserMedia.mock.calls.map(([wanted]) => wanted?.video);
  expect(asked).toMatchObject([{ deviceId: { exact: 'old' } }, { facingMode: { ideal: 'environment' } }]);
  expect(localStorage.getItem('varno-scanner-camera-v1')).toBeNull();
});

test('the next camera takes over within the same scanner, and is used from then on', async () => {
  const onClose = vi.fn();
  const devices = ['back', 'back wide'].map((label) => {
    const device = { kind: 'videoinput' as const, label, deviceId: label, groupId: '' };
    return { ...device, toJSON: () => device };
  });
  vi.spyOn(navigator.mediaDevices, 'enumerateDevices').mockResolvedValue(devices);
  await open('label', { onClose });
  const key = element('#switchBarcodeCamera');
  await vi.waitFor(() => expect(key.checkVisibility()).toBe(true));
  key.click();
  // The second click finds the change of the first one under way and does nothing; otherwise there
  // would be a third request for a camera.
  key.click();
  expect(isOpen()).toBe(false);
  await vi.waitFor(() => expect(isOpen()).toBe(true));
  // The empty object matches whatever the first request asked for; only the second one's device
  // matters here.
  expect(getUserMedia.mock.calls.map(([wanted]) => wanted?.video)).toMatchObject([
    {},
    { deviceId: { exact: 'back wide' } },
  ]);
  expect(cameras.map((stream) => stream.active)).toEqual([false, true]);
  // A change of camera lets go of the stream but doesn't stop the scanner, so the caller hears of
  // no closing and the target stays.
  expect([onClose.mock.calls.length, window.VarnoBarcodeScanner?.target()]).toEqual([0, 'label']);
});

test('the caller’s own controls go back to where they stood, hidden as they were', async () => {
  const home = element('#priceSearch');
  // The `i` element marks the place: with it as next sibling again, the form is back where it
  // stood and not merely at the end. The form is hidden both by class and by attribute, because
  // each has to be lifted and restored.
  home.insertAdjacentHTML('beforeend', '<form class="hidden" hidden></form><i></i>');
  const form = element('form', home);
  await open('scale-labels', { contentElement: form });
  expect([form.closest('#barcodeScannerDialog') !== null, form.checkVisibility()]).toEqual([true, true]);
  services.stopBarcodeScanner();
  expect([form.nextElementSibling?.tagName, form.className, form.hidden]).toEqual(['I', 'hidden', true]);
});

test('after a save the scanner takes no code until the hand has gone on to the next product', async () => {
  // Only the date is faked, so the countdown's timers run in real time while the clock stands
  // still until the test moves it. With 2000 ms from 1_000_000 codes are refused until 1_002_000.
  // At 1_001_500 there are 500 ms left, shown rounded up as one second, and at exactly 1_002_000
  // the code is taken.
  vi.useFakeTimers({ toFake: ['Date'], now: 1_000_000 });
  await open('inquiry', { safetyDelayMs: 2000 });
  const countdown = element('#barcodeScannerSafetyCountdown');
  expect([await read('7793017017545'), countdown.textContent]).toEqual([false, '请稍候 2秒']);
  vi.setSystemTime(1_001_500);
  await vi.waitFor(() => expect(countdown.textContent).toBe('请稍候 1秒'));
  vi.setSystemTime(1_002_000);
  expect(await read('7793017017545')).toBe(true);
});

test('three quick taps on the title tell how long the camera took', async () => {
  await open();
  const title = element('#barcodeScannerTitle');
  for (const _ of 'abc') title.click();
  expect(element('#barcodeScannerTiming').checkVisibility()).toBe(true);
  expect(element('#barcodeScannerTimingTotal').textContent).toMatch(/^\d\.\d\d 秒$/);
  // Two more taps don't make three, so the times must stay in view.
  for (const _ of 'ab') title.click();
  expect(element('#barcodeScannerTiming').checkVisibility()).toBe(true);
});
