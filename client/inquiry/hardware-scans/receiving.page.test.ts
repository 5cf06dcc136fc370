/*
 * Checks what happens to a code between the scanner and the opening of its product: which kinds
 * and values are taken, and whether a refusal is silent or explained. The opening and the host's
 * scanner options are mocks, and the clock moves only when a test moves it. The setup applies the
 * scanner options every time, because a scanner that is not ready refuses codes.
 */
import { afterAll, beforeEach, expect, it, vi } from 'vitest';
import { provide, services } from '../../core/services';
import { element, pretendHidden, pretendHost } from '../../ui/page-under-test';
import { openTerminal } from '../handheld/handheld-under-test';
import { later, type OpenInquiry, openInquiry, settled } from '../inquiry-under-test';
import { followShop, receiveHardwareScan } from './receiving';
import { applySunmiScanOptions, takeScanOptionsOutcome } from './scanner';
import { installSunmiHandheldSettings } from './settings';
import settings from './settings.html?raw';

const code = '7793017017545';
const open = vi.fn(async (_code: string) => true);
const accept = vi.fn(() => '{"ok":true}');
let page: OpenInquiry;
let clock: number;

/**
 * The trip through JSON gives an untyped value, so a test can pass null or a wrong type where the
 * compiler expects a HardwareScan.
 */
const scan = (value: unknown = code, type: unknown = 'EAN-13') =>
  receiveHardwareScan(JSON.parse(JSON.stringify({ value, type })));

beforeEach(() => {
  // Each test starts ten seconds after the setup before it, so the same code is not mistaken for a
  // repeat from an earlier test. The clock has no value before the first one, hence the fallback
  // to 0.
  clock = (clock ?? 0) + 10_000;
  vi.spyOn(performance, 'now').mockImplementation(() => clock);
  open.mockReset().mockResolvedValue(true);
  accept.mockReset().mockReturnValue('{"ok":true}');
  page = openTerminal();
  provide({ openSunmiHardwareBarcode: open });
  // Must be in place before the options are applied on the next line, since its answer decides
  // whether the scanner counts as ready.
  Object.assign(window.VarnoAndroid ?? {}, { setSunmiScanOptions: accept });
  applySunmiScanOptions();
});
afterAll(() => {
  vi.restoreAllMocks();
  openInquiry();
  pretendHost();
  delete window.VarnoAndroid;
  delete window.VarnoSunmiHandheld;
});

// An empty last column means that nothing is said. A QR code is refused in silence while the shop
// doesn't want them, whereas an unknown kind or a value with letters, with 33 digits or with
// nothing in it is explained.
it.each([
  [code, 'EAN-13', true, ''],
  [code, 'ean13', true, ''],
  ['12345', 'Interleaved 2 of 5', true, ''],
  [code, null, false, '未识别的扫码类型，请使用商品条形码。'],
  [code, 'PDF417', false, '未识别的扫码类型，请使用商品条形码。'],
  [code, 'QR', false, ''],
  ['1'.repeat(33), 'CODE-128', false, '扫到的不是商品条码'],
  ['AB12', 'CODE-39', false, '扫到的不是商品条码'],
  ['', 'EAN-13', false, '扫到的不是商品条码'],
])('%s as %s is taken: %s %s', async (value, type, isTaken, said) => {
  // Compares both with isTaken: a refused code must not reach the opening at all.
  expect([await scan(value, type), open.mock.calls.length === 1]).toEqual([isTaken, isTaken]);
  expect(page.said).toEqual(said ? [expect.stringContaining(said)] : []);
});

it('a QR code with a product’s number counts where the shop wants it', async () => {
  localStorage.setItem('varno-camera-qr-v1', 'true');
  expect([await scan(code, 'QR_CODE'), open.mock.calls]).toEqual([true, [[code]]]);
});

it('a code that comes while another one opens, or that was read twice, opens nothing', async () => {
  const slow = later();
  open.mockImplementationOnce(async () => Boolean(await slow.promise));
  const first = scan();
  // Five seconds are far more than a repeat needs to count again, so the refusal below comes from
  // the opening that is still running.
  clock += 5000;
  expect(await scan('7793017017552')).toBe(false);
  await slow.give(true);
  // The clock has not moved since, so the same code counts as read twice; 1200 ms later it opens
  // again, which makes two openings in all.
  expect([await first, await scan()]).toEqual([true, false]);
  clock += 1200;
  expect([await scan(), open.mock.calls.length]).toEqual([true, 2]);
});

it('who scans on while the page asks whether to use the copy is told to answer first', async () => {
  const asked = later();
  open.mockImplementationOnce(async () => Boolean(await asked.promise));
  // Not awaited, as this opening has to hang while the next code arrives.
  const first = scan();
  document.body.insertAdjacentHTML('beforeend', '<dialog class="lumatra-backup-choice"></dialog>');
  element<HTMLDialogElement>('.lumatra-backup-choice').showModal();
  expect([await scan('7793017017552'), page.said]).toEqual([false, [expect.stringContaining('请先关闭')]]);
  element('.lumatra-backup-choice').remove();
  await asked.give(true);
  // The second code is taken as soon as the first opening has ended; having been refused before
  // doesn't make it a repeat.
  expect([await first, await scan('7793017017552')]).toEqual([true, true]);
});

it('says why a product did not open, until the next one does', async () => {
  const dismiss = vi.fn();
  vi.stubGlobal('VarnoSaveResultNotices', { dismiss });
  open.mockRejectedValueOnce(new Error('正在收款'));
  expect([await scan(), page.said]).toEqual([false, ['没有打开扫到的商品：正在收款']]);
  expect(await scan('7793017017552')).toBe(true);
  clock += 1200;
  await scan();
  // Dismissed once, with the very text that was shown; the third scan finds no notice left to
  // remove.
  expect(dismiss.mock.calls).toEqual([['没有打开扫到的商品：正在收款']]);
  vi.unstubAllGlobals();
});

it('a code that belongs to the administrator’s password goes there, whatever the switches say', async () => {
  const receiveScan = vi.fn(() => true);
  window.VarnoAdminAuthorizationPassword = { receiveScan };
  window.VarnoSunmiHandheld?.setEnabled(false);
  // 'clave' is no product code and the terminal is off, yet the scan counts as taken because the
  // password field accepted it.
  expect([await scan('clave'), open.mock.calls]).toEqual([true, []]);
  // Once the password field declines, the usual rules apply, and a terminal that is switched off
  // refuses without a word.
  receiveScan.mockReturnValue(false);
  expect([await scan(), page.said]).toEqual([false, []]);
  delete window.VarnoAdminAuthorizationPassword;
});

it('nothing opens on a page that nobody sees', async () => {
  pretendHidden(true);
  expect([await scan(), page.said]).toEqual([false, []]);
  pretendHidden(false);
});

it('a code is not looked for in a shop that has just been left', async () => {
  await scan();
  services.posProductMetadataCacheKey = () => '8|lan||1';
  // The first scan after the change is refused and explained; the same code is then taken at once,
  // although the clock stands still, because a refused scan is no first reading.
  expect([await scan('7793017017552'), page.said]).toEqual([false, [expect.stringContaining('刚刚切换')]]);
  expect([await scan('7793017017552'), open.mock.calls.length]).toEqual([true, 2]);
});

it('what the page has only learnt of the shop is no change', async () => {
  // The first part of the key is empty here and filled in below. Learning it is no move to another
  // shop, unlike the change from one known place to another.
  services.posProductMetadataCacheKey = () => '|server||1';
  followShop();
  services.posProductMetadataCacheKey = () => '7|lan||1';
  expect([await scan(), page.said]).toEqual([true, []]);
});

it('a scanner that is still being prepared, or was refused, says so', async () => {
  document.body.insertAdjacentHTML('beforeend', settings);
  // Accepted but still pending: codes are refused until an outcome for these options arrives.
  accept.mockReturnValue('{"ok":true,"pending":true}');
  applySunmiScanOptions();
  installSunmiHandheldSettings();
  expect([await scan(), element('#sunmiScanStatus').textContent]).toEqual([false, '正在准备扫码器…']);
  // The outcome speaks of a scanner that is off, while the last request was for one that is on, so
  // it is ignored and the wait goes on.
  expect(takeScanOptionsOutcome({ enabled: false, qr: false, ok: true }), 'an older request').toBe(false);
  takeScanOptionsOutcome({ enabled: true, qr: false, ok: false, error: '没有电' });
  await scan();
  // A good outcome for the same options lifts the earlier refusal, and the next code opens without
  // a further notice.
  takeScanOptionsOutcome({ enabled: true, qr: false, ok: true });
  expect([await scan(), page.said]).toEqual([true, ['正在准备扫码器…', '物理扫码暂不可用：没有电']]);
  await settled();
});
