/*
 * Tests the camera's QR rules through window.VarnoCameraQr, as other code reaches them, and the
 * settings switch that turns them on. Each test starts with a fresh page and the setting allowed
 * in localStorage. codesIn sends a frame through prepare and gives back the codes that remain,
 * while status reads what the user was told, so a silent refusal can be told from a spoken one.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { element } from '../../ui/page-under-test';
import type { BarcodeDetection, ScanFrame } from '../barcode-reading/services';
import type { ScanTarget } from '../camera/services';
import { publishCameraQr } from './qr';
import { mountQrSwitch } from './qr-switch';

/**
 * Another spelling than the qr_code that formats uses; both have to be recognized as the same
 * format.
 */
const qr = (rawValue: string): BarcodeDetection => ({ rawValue, format: 'QRCode' });
const ean: BarcodeDetection = { barcode: '7793017017545', format: 'EAN_13' };

function frameWith(...detections: BarcodeDetection[]): ScanFrame {
  // The codes are left empty on purpose: a number in the result can then only have been taken from
  // the detections.
  return { detections, codes: detections.map(() => ''), frameWidth: 640, frameHeight: 320 };
}

async function codesIn(frame: ScanFrame, target: ScanTarget = 'inquiry', isCurrent = true): Promise<readonly string[]> {
  // The section that beforeEach makes, with the status line inside, which is where prepare looks
  // for it.
  const panel = element('section');
  const used = await window.VarnoCameraQr?.prepare(frame, {
    target,
    panel,
    signal: undefined,
    isCurrent: () => isCurrent,
  });
  // "none" stands apart from an empty list, so a missing VarnoCameraQr doesn't pass for a frame
  // without codes.
  return used?.codes ?? ['none'];
}

const allow = (isAllowed: boolean): void => localStorage.setItem('varno-camera-qr-v1', String(isAllowed));
const status = (): string => element('#barcodeScannerStatus').textContent;

beforeAll(publishCameraQr);
beforeEach(() => {
  document.body.innerHTML = '<section><p id="barcodeScannerStatus"></p></section><div id="appDisplaySettings"></div>';
  allow(true);
});

// The last column tells whether a message is expected. A barcode beside the QR code or an empty
// frame is no refusal, so nothing is said there.
test.each([
  ['one number', [qr('0012345')], ['0012345'], false],
  ['the same number twice', [qr('12'), qr('12')], ['12'], false],
  ['a barcode beside it', [qr('12'), ean], ['7793017017545'], false],
  ['two numbers', [qr('12'), qr('13')], [], true],
  ['an address', [qr('https://example.com')], [], true],
  ['33 digits', [qr('1'.repeat(33))], [], true],
  ['nothing', [], [], false],
])('QR codes with %s', async (_, detections, codes, isRefused) => {
  expect(await codesIn(frameWith(...detections))).toEqual(codes);
  expect(status() !== '').toBe(isRefused);
});

test('without the setting, or once the scanner has closed, a QR code is nothing and nothing is said', async () => {
  // The setting is still on here; isCurrent alone makes the code count for nothing.
  expect(await codesIn(frameWith(qr('12')), 'inquiry', false)).toEqual([]);
  allow(false);
  expect(await codesIn(frameWith(qr('12')))).toEqual([]);
  expect(status()).toBe('');
  // Even a format that the caller asked for is taken out while the setting is off.
  expect(window.VarnoCameraQr?.formats(['ean_13', 'qr_code'], 'inquiry')).toEqual(['ean_13']);
});

test('who has formats of his own keeps everything', async () => {
  const frame = frameWith(qr('a'), ean);
  const guide = { width: 300, height: 70 };
  // toBe asks for the very same array: for a target with its own formats the frame is passed
  // through, not copied.
  expect(await codesIn(frame, 'label')).toBe(frame.codes);
  expect(window.VarnoCameraQr?.formats(['qr_code', 'ean_13'], 'label')).toEqual(['qr_code', 'ean_13']);
  expect(window.VarnoCameraQr?.guideSize(400, 800, 'label', guide)).toBe(guide);
  // The smaller of 400 * 0.82 = 328 and 300 * 0.7 = 210 becomes both sides.
  expect(window.VarnoCameraQr?.guideSize(400, 300, 'outage', guide)).toEqual({ width: 210, height: 210 });
});

test('the switch in the settings keeps the choice and tells the others; what can’t be kept isn’t shown', () => {
  const changed = vi.fn();
  window.addEventListener('varno-qr-setting-change', changed);
  // Mounted twice to show that one switch with one listener remains; two listeners would make the
  // count of events below 2.
  mountQrSwitch();
  mountQrSwitch();
  const box = element<HTMLInputElement>('#cameraQrEnabled');
  expect(box.checked).toBe(true);
  box.click();
  expect([window.VarnoCameraQr?.enabled(), changed.mock.calls.length]).toEqual([false, 1]);
  // From here storing fails as it does when the storage is full.
  const full = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError');
  });
  box.click();
  full.mockRestore();
  // The second click turned the box on, but nothing was stored, so it is off again and no second
  // event was sent.
  expect([box.checked, changed.mock.calls.length]).toEqual([false, 1]);
});
