/*
 * Runs whole scans against a pretended server, camera and identity, with the real controls and
 * `localStorage`. `film` hands pictures to the options that `startBatchScan` gave the scanner,
 * `answer` plays the server, and the tests read the outcome from the screen, the stored journal
 * and the records of what was asked. Saving goes on after `film` returns, so `counted` waits for
 * the figures before registered labels are compared. What the tests share is set back before each
 * one, and a scan still open is stopped after it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import {
  type ScaleRegistration,
  type ScaleTrackingSettings,
  scaleLabelPath,
  scaleLabelPaths,
  usualScaleRule,
} from '../../../contract/scale-labels';
import { provide, services } from '../../core/services';
import type { ScanOptions } from '../../inquiry/services';
import { element } from '../../ui/page-under-test';
import { scalePage, scaleScope } from '../scale-labels-page/state';
import controls from './controls.html?raw';
import { startScaleScan } from './start';

const ham = '2001234012508';
const cheese = '2004321008903';
/**
 * Account and store, as the identity below gives them.
 */
const journalKey = 'varno:scale-scan:ana:3';
const sessions = `${scaleLabelPath}${scaleLabelPaths.sessions}`;

/** The server, which knows a label by its request. */
const registered = new Map<string, string>();
const requests: string[] = [];
/** What becomes of the next registration. */
let next: (() => Promise<void>) | null = null;
let openedSessions = 0;

async function answer(path: string, { body }: RequestInit): Promise<unknown> {
  requests.push(path);
  if (path === sessions) {
    openedSessions += 1;
    // The space makes the encoding visible: later paths hold `session%201`.
    return { id: `session ${openedSessions}` };
  }
  if (path !== `${scaleLabelPath}${scaleLabelPaths.registrations}`) return undefined;
  const { request_id, barcode } = JSON.parse(String(body)) as ScaleRegistration;
  // Kept before `next` can fail: the server then has the label though its answer is lost, and the
  // same request sent again only overwrites its entry.
  registered.set(request_id, barcode);
  const fails = next;
  // Cleared before it runs, so a single registration meets it.
  next = null;
  await fails?.();
  const created_at = '2026-03-09T15:00:00Z';
  return { label: { id: request_id, product_name: 'Jamón', amount_minor: 125_000, created_at } };
}

/** The camera, and what it is asked for. */
let scanner: ScanOptions | null = null;
function closeCamera(): void {
  const closed = scanner;
  // Cleared before `onClose`, so that `isActive` is false by then and a stop from inside it finds
  // nothing to close.
  scanner = null;
  closed?.onClose?.();
}

/** Two pictures of the same labels side by side: one alone doesn't count. */
function film(...codes: string[]): void {
  const detections = codes.map((rawValue, place) => {
    // Labels lie 10 apart: the first spans 0 to 90, the second 100 to 190. Equal codes are told
    // apart by their place alone.
    const [left, right] = [place * 100, place * 100 + 90];
    const cornerPoints = [left, right, right, left].map((x, corner) => ({ x, y: corner < 2 ? 0 : 50 }));
    return { rawValue, cornerPoints };
  });
  const size = { frameWidth: 1280, frameHeight: 720 };
  // Current as long as the camera is open, which `takeFrame` asks before and after counting.
  const frame = { detections, codes, ...size, signal: undefined, isCurrent: () => scanner !== null };
  for (const _ of 'ab') scanner?.onCodes?.(codes, frame);
}

const text = (id: string): string => element(`#${id}`).textContent ?? '';
const counted = (saved: number, waiting = 0): Promise<void> =>
  vi.waitFor(() => expect(text('scaleScanCount')).toBe(`已确认 ${saved} 张 · 待保存 ${waiting} 张`));
const journal = () => JSON.parse(localStorage.getItem(journalKey) ?? 'null');
/**
 * Plays another window, which shares this storage.
 */
const editJournal = (changes: object): void =>
  localStorage.setItem(journalKey, JSON.stringify({ ...journal(), ...changes }));

beforeEach(async () => {
  localStorage.clear();
  registered.clear();
  requests.length = 0;
  openedSessions = 0;
  next = null;
  document.body.innerHTML = `<p id="scaleMessage" hidden></p><button id="scaleStart"></button>${controls}`;
  provide({
    api: answer as typeof services.api,
    currentScopedIdentity: () =>
      ({ account_key: 'ana', store_id: '3', resource_id: '7' }) as ReturnType<typeof services.currentScopedIdentity>,
    loadScaleRecords: async () => {},
  });
  window.VarnoBarcodeScanner = {
    open: async (_, options = {}) => {
      scanner = options;
      return true;
    },
    stop: closeCamera,
    isActive: () => scanner !== null,
    target: () => (scanner ? 'scale-labels' : null),
    handleBack: () => false,
    diagnostics: () => [],
  };
  // Comes after `provide`, since the scope is read from the identity; requests are refused where
  // the two differ.
  scalePage.scope = scaleScope();
  scalePage.config = {
    configured: true,
    store_id: '3',
    permissions: ['scan'],
    rule: usualScaleRule,
  } as ScaleTrackingSettings;
  startScaleScan();
});
afterEach(() => {
  // The running scan is kept in a module's variable, which clearing the storage doesn't end.
  services.stopBatchScan();
  vi.restoreAllMocks();
});

test('equal trays are registered one by one, and a scan that leaves nothing behind ends its session', async () => {
  await services.startBatchScan();
  film(ham, ham, cheese, ham);
  await counted(4);
  // Two hams are fewer than the three already seen, so nothing is new.
  film(ham, ham);
  expect([[...registered.values()].sort(), text('scaleScanFeedback')]).toEqual([
    [ham, ham, ham, cheese],
    '✓ 已纳入系统Jamón · $\u00a01.250 · 2026-03-09\u00a0\u00a012:00',
  ]);
  // Nothing waits, so the journal is forgotten and the session closed.
  closeCamera();
  expect([journal(), requests.at(-1), element('#scaleMessage').hidden]).toEqual([
    null,
    `${sessions}/session%201/close`,
    true,
  ]);
});

test('labels whose answer was lost wait on the device, and count once when they are sent again', async () => {
  await services.startBatchScan();
  // Only the first registration loses its answer, yet both labels stay in the queue.
  next = async () => {
    throw new TypeError('Failed to fetch');
  };
  film(ham, ham);
  await vi.waitFor(() => expect(element('#scaleRetry').hidden).toBe(false));
  closeCamera();
  expect(text('scaleMessage')).toContain('2 张');

  await services.startBatchScan();
  // The journal brought back the queue together with its session.
  await counted(0, 2);
  element('#scaleRetry').click();
  await counted(2);
  film(ham, ham);
  closeCamera();
  // Two entries, not three: the first label was sent again under its old request. One session
  // served both scans.
  expect([registered.size, openedSessions, element('#scaleMessage').hidden]).toEqual([2, 1, true]);
});

test('another window takes over: this one takes nothing more, and leaves the other its session', async () => {
  await services.startBatchScan();
  film(ham);
  await counted(1);
  // Each write first compares the stored owner, so this window notices with the next new label.
  editJournal({ owner: 'another window' });
  film(ham, ham);
  expect(text('scaleScanStatus')).toContain('另一个窗口');
  // A copy, because `requests` itself goes on growing.
  const before = [...requests];
  closeCamera();
  expect([registered.size, journal().owner, requests]).toEqual([1, 'another window', before]);
});

test('what another window has taken while this one was starting isn’t lost', async () => {
  // Not awaited, so that the other journal is stored while the start is still under way.
  const starting = services.startBatchScan();
  const queue = [{ barcode: ham, requestId: 'a' }];
  const theirs = { version: 2, queue, seen: { [ham]: 1 }, count: 0, sessionId: 'theirs', owner: 'another window' };
  localStorage.setItem(journalKey, JSON.stringify(theirs));
  await starting;
  await counted(0, 1);
  // The labels stay with the session they belong to, instead of moving to a new one.
  expect(journal()).toMatchObject({ queue, sessionId: 'theirs' });
});

test('the one label that earlier programs kept is saved with its own request', async () => {
  // Has no `version`, so `readJournal` makes it a queue of one and takes the code as seen once.
  localStorage.setItem(journalKey, JSON.stringify({ barcode: ham, requestId: 'old', sessionId: 'kept' }));
  await services.startBatchScan();
  element('#scaleRetry').click();
  await counted(1);
  film(ham);
  expect([...registered]).toEqual([['old', ham]]);
});

test('without room on the device no label is taken, and the user hears of it', async () => {
  await services.startBatchScan();
  const full = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('', 'QuotaExceededError');
  });
  film(ham);
  expect([text('scaleScanStatus'), registered.size]).toEqual([expect.stringContaining('存储'), 0]);
  full.mockRestore();
  // The failure has reset the counter and nothing was taken, so the same label counts afresh.
  film(ham);
  await counted(1);

  closeCamera();
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('', 'QuotaExceededError');
  });
  // Opening the journal writes at once, so a full store is noticed before any label is filmed.
  await services.startBatchScan();
  expect([text('scaleMessage'), scanner]).toEqual([expect.stringContaining('存储'), null]);
});

test('while trays are exchanged nothing is taken; then equal codes are new trays', async () => {
  let answerQuestion = (_: boolean): void => {};
  // The executor runs at once, so `answerQuestion` is the real one before any key is pressed.
  const question = new Promise<boolean>((resolve) => {
    answerQuestion = resolve;
  });
  window.LumatraDialog = { confirm: () => question, alert: () => question, close: () => answerQuestion(false) };
  await services.startBatchScan();
  film(ham);
  await counted(1);
  element('#scaleNextBatch').click();
  // Dropped, because `isAsking` stands until the question is answered.
  film(ham, cheese);
  answerQuestion(true);
  await vi.waitFor(() => expect(text('scaleScanFeedback')).toContain('新的一批'));
  expect(registered.size).toBe(1);
  // The ham counts anew: one label from the first batch and two from this one make three.
  film(ham, cheese);
  await counted(3);
});

test('the label that was saved last can be undone once, and isn’t taken again in this batch', async () => {
  await services.startBatchScan();
  film(ham);
  await counted(1);
  const undo = element<HTMLButtonElement>('#scaleUndo');
  undo.click();
  await vi.waitFor(() => expect(text('scaleScanFeedback')).toContain('已撤销'));
  expect([undo.disabled, requests.at(-1)]).toEqual([true, `${sessions}/session%201/undo`]);
  // Undoing leaves the code among those seen, so this adds nothing.
  film(ham);
  film(ham, cheese);
  // The undone ham stays in the figure: with the cheese it makes two.
  await counted(2);
  // Saving the cheese gives the key something to undo again.
  expect([registered.size, undo.disabled]).toEqual([2, false]);
});

test('another shop is chosen while a label is being sent: it stays here, and so does its session', async () => {
  await services.startBatchScan();
  let reply = (): void => {};
  // Holds the registration open until `reply` is called.
  next = () =>
    new Promise((resolve) => {
      reply = resolve;
    });
  film(ham);
  // The scan keeps the scope it began with, so it is no longer live from here on.
  provide({
    currentScopedIdentity: () =>
      ({ account_key: 'ana', store_id: '4', resource_id: '8' }) as ReturnType<typeof services.currentScopedIdentity>,
  });
  services.stopBatchScan();
  reply();
  // `journal` still reads the key of store 3, where the label waits; while one waits, the session
  // isn't closed.
  expect([scanner, journal().queue.length, requests.filter((path) => path.endsWith('/close'))]).toEqual([null, 1, []]);
});
