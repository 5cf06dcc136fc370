/*
 * Tests the labels that the phone draws while a product is still being saved, through the object
 * published on the window. A test prepares a barcode, starts a label with a promise that stands
 * for the phone keeping the save, and then reports the save as saved or failed. Drawing and the
 * phone's app are replaced by made-up answers, while the records go to the page's real storage.
 * The tests follow three things together: the calls to the printer, the stored record and what the
 * app is told of the save.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { LabelTemplate } from '../../../contract/label-layout';
import { provide } from '../../core/services';
import { beginState, state } from '../../core/state';
import { pretendHidden, pretendHost } from '../../ui/page-under-test';
import { fieldTexts } from '../drawing/field-texts';
import { leavePhonePort } from '../phone-port/calls';
import { beginPhone, beltProfile, phoneAnswers, phoneCallsOf, phoneScope, printerState } from '../phone-under-test';
import { page } from '../workbench-state/page';
import { defaultPrinterKey } from '../workbench-state/stored';
import { beginLabels } from '../workbench-under-test';
import { recordKey, recordPrefix } from './records';
import { startImmediatePrint } from './start';

const barcode = '7790001';
/**
 * The price differs from the 1000 in the prepared product, so a label drawn from the old data
 * would show.
 */
const body = { name: 'YERBA', retail_price: 3190 };
const template = {
  ...{ id: 't', name: '货架', width: 58, height: 40, margin: 2, nameFont: 12, priceFont: 36, specFont: 10 },
  design_layout: { objects: [{ type: 'field', id: 'price', field: 'final_price' }] },
} as unknown as LabelTemplate;
const context = {
  scope: phoneScope(),
  server_now: '2026-03-07T02:30:00.000Z',
  profiles: [beltProfile()],
  product: { barcode, gid: 42, updated_at: '2026-03-01T10:00:00Z', retail_price: 1000 },
  units: {},
};
/**
 * The picture itself doesn't matter here; tests look at when drawing was asked for and with what.
 */
const render = vi.fn(async (..._: unknown[]) => ({
  ...{ width: 8, height: 1, dpi: 203, white_bits_base64: '/w==', layout_ink: {}, fields: {} },
}));

/**
 * These three are set anew before each test and read through functions, so a test can change them
 * in the middle of a print.
 */
let place: string;
let chosen: LabelTemplate | null;
let said: string[];
let saves = 0;

const print = () => {
  if (!window.VarnoImmediateProductPrint) throw new Error('Nothing was published.');
  return window.VarnoImmediateProductPrint;
};
/** Of its own for each test: what one page has printed it remembers. */
const nextSave = (changes: object = {}) => ({ saveRequestId: `single-${++saves}`, barcode, body, ...changes });
/**
 * Counts calls, not labels: the same call with nothing but the save's id asks what became of an
 * earlier label.
 */
const printed = () => phoneCallsOf('label_print_immediate');
const marks = () => phoneCallsOf('label_mark_immediate_save').map(({ save_state }) => save_state);
/**
 * For tests in which the phone has kept the save already.
 */
const accepted = Promise.resolve();

/** Tells the phone's app of saves only when asked to, and not again once a busy machine has taken fifteen seconds. */
function startPage(): void {
  // An interval made while the fake is in place doesn't tick by itself afterwards. The real timers
  // come back at once because the tests wait with them.
  vi.useFakeTimers({ toFake: ['setInterval'] });
  startImmediatePrint();
  vi.useRealTimers();
}

beforeEach(() => {
  pretendHost('VarnoAndroid/3.0');
  beginLabels();
  beginPhone();
  page.scope = phoneScope();
  [place, chosen, said] = ['7|lan||1', template, []];
  beginState({ posEditorOpenGeneration: 1 });
  provide({ posProductMetadataCacheKey: () => place, notice: (text) => void said.push(text) });
  vi.stubGlobal('VarnoLabelTemplates', { getDefault: () => chosen, refresh: () => {} });
  // Refuses one template by its name, for the test in which the server has to draw.
  const supports = ({ name }: LabelTemplate) => name !== '二维码';
  // The texts of the fields come from the real code, so it decides which fields the phone can
  // fill.
  vi.stubGlobal('VarnoImmediateLabel', { supports, prepare: async () => true, fields: fieldTexts, render });
  phoneAnswers.set('label_prepare_immediate', context);
  phoneAnswers.set('label_print_immediate', { status: 'SUBMITTED_TO_OS', problem: '' });
  phoneAnswers.set('label_mark_immediate_save', {});
  render.mockClear();
  startPage();
  print().invalidate();
});
// Some tests fake the clock, hide the page or break storage, and may fail before they undo it.
afterEach(() => {
  pretendHidden(false);
  pretendHost();
  vi.useRealTimers();
  vi.restoreAllMocks();
});

test('the label is drawn while the phone keeps the save, and comes out once it has', async () => {
  await print().prepare(barcode);
  const save = nextSave();
  // Keeps the promise's resolve outside, so the test decides when the phone has kept the save.
  let accept = () => {};
  const outcome = print().start(save, new Promise<void>((resolve) => (accept = resolve)));
  await vi.waitFor(() => expect(render).toHaveBeenCalledOnce());
  // The server's 02:30 UTC on 7 March is 23:30 on 6 March at three hours behind, so the label
  // bears the earlier day. The null means that no edges are set for this printer.
  expect(render.mock.calls[0]?.slice(2, 5)).toEqual([body, '2026-03-06T23:30:00-03:00', null]);
  // Drawn already, but not sent: paper for a save that may yet be refused would be wrong.
  expect(printed()).toEqual([]);
  accept();
  expect(await outcome).toMatchObject({ status: 'SUBMITTED_TO_OS' });
  const label = { save_request_id: save.saveRequestId, profile_id: 'belt', barcode, gid: 42 };
  expect(printed()).toMatchObject([{ label: { ...label, paper: { width_mm: 58, height_mm: 40 } } }]);

  // The same save once more, which has to end without another call.
  await print().start(save, accepted);
  expect([printed().length, print().has(save.saveRequestId)]).toEqual([1, true]);
  expect(await print().saved({ ...save, savedProductVersion: 'v2' })).toBe(true);
  // Comes after the save was confirmed, and so neither tells the app of a failure nor warns the
  // user.
  await print().failed(save.saveRequestId);
  expect([marks(), said]).toEqual([['confirmed'], []]);
});

test.each<[string, () => unknown]>([
  ['the page is left', () => pretendHidden(true)],
  ['somebody else signs in', () => (place = '7|lan||2')],
  ['another product was opened and closed', () => Object.assign(state, { posEditorOpenGeneration: 3 })],
  ['another template is chosen', () => (chosen = { ...template, id: 'other' })],
  ['another printer is chosen', () => localStorage.setItem(defaultPrinterKey(phoneScope()), '{"version":1}')],
  [
    'the phone is full',
    () =>
      vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
        throw new DOMException('full', 'QuotaExceededError');
      }),
  ],
])('nothing comes out, and nothing is noted, when %s before the phone has kept the save', async (_, happen) => {
  await print().prepare(barcode);
  const save = nextSave();
  // The change happens after the start and before the promise resolves, so a check made only at
  // the start would miss it.
  const outcome = print().start(save, new Promise((resolve) => setTimeout(() => resolve(happen()))));
  await expect(outcome).rejects.toThrow('价签没有打印');
  // Without a record the save still has its print to come.
  expect([printed(), print().status(save.saveRequestId)]).toEqual([[], null]);
  vi.restoreAllMocks();
  // So that it may come out once the product is stored.
  expect([print().has(save.saveRequestId), await print().saved(save)]).toEqual([false, false]);
});

// The refusal has to leave no trace that blocks the second attempt under the same save id.
test('a save that the phone refuses prints nothing, and may print when it is tried again', async () => {
  await print().prepare(barcode);
  const save = nextSave();
  await expect(print().start(save, Promise.reject(new Error('手机存储空间不足')))).rejects.toThrow('存储空间不足');
  expect([printed(), print().has(save.saveRequestId)]).toEqual([[], false]);
  await print().start(save, accepted);
  expect(printed().length).toBe(1);
});

test.each([
  ['came out', {}, null],
  ['may have come out', { state: 'printing' }, '这次保存已有本机打印记录，请核对纸张，不会自动重打'],
  ['showed something else', { fingerprint: 'other' }, '另一张价签'],
])('after a reload a label that %s isn’t printed again', async (_, changes, complaint) => {
  await print().prepare(barcode);
  const [before, save] = [nextSave(), nextSave()];
  await print().start(before, accepted);
  // A finished record is copied under the id of a save that this page hasn't printed. As after a
  // reload, only storage knows of it.
  const record = { ...print().status(before.saveRequestId), saveRequestId: save.saveRequestId, ...changes };
  localStorage.setItem(recordKey(phoneScope(), save.saveRequestId), JSON.stringify(record));
  const outcome = print().start(save, accepted);
  if (complaint) await expect(outcome).rejects.toThrow(complaint);
  else expect(await outcome).toMatchObject({ status: 'SUBMITTED_TO_OS' });
  // The one call is for the label that supplied the record.
  expect(printed().length).toBe(1);
});

test('after a reload the phone’s app says what became of a label that was on its way', async () => {
  await print().prepare(barcode);
  const [before, save] = [nextSave(), nextSave()];
  await print().start(before, accepted);
  const record = { ...print().status(before.saveRequestId), saveRequestId: save.saveRequestId, state: 'printing' };
  localStorage.setItem(recordKey(phoneScope(), save.saveRequestId), JSON.stringify(record));
  // The app's answer to the question about the earlier label, not to a new print.
  phoneAnswers.set('label_print_immediate', { status: 'FAILED_BEFORE_SUBMIT', problem: '打印机缺纸，没有打印。' });
  await expect(print().saved({ ...save, savedProductVersion: 'v2' })).rejects.toThrow('缺纸');
  // Only the id goes out, without a picture, so this call can't produce a second label.
  expect(printed().at(-1)?.label).toEqual({ save_request_id: save.saveRequestId });
  // The label failed but the product is saved; the record keeps the two apart.
  expect(print().status(save.saveRequestId)).toMatchObject({ state: 'attention', saveState: 'confirmed' });
});

// The last value says whether paper may be out. Only then does a save that fails later need a
// warning, since there may be a wrong label to take away.
test.each<[string, unknown, string, boolean]>([
  ['has no paper', { status: 'FAILED_BEFORE_SUBMIT', problem: '打印机缺纸，没有打印。' }, '缺纸', false],
  ['doesn’t answer', { status: 'DELIVERY_UNCERTAIN', problem: '' }, '核对纸张', true],
  ['isn’t there', new Error('连接不上打印机'), '连接不上', false],
])('a printer that %s leaves a record, and a refused save says which label is wrong', async (_, reply, text, isOut) => {
  phoneAnswers.set('label_print_immediate', reply);
  await print().prepare(barcode);
  const save = nextSave();
  await expect(print().start(save, accepted)).rejects.toThrow(text);
  expect(print().status(save.saveRequestId)).toMatchObject({
    state: 'attention',
    error: expect.stringContaining(text),
  });
  // Called twice to show that the user is warned once.
  for (let times = 0; times < 2; times += 1) await print().failed(save.saveRequestId);
  expect(said).toEqual(isOut ? [expect.stringContaining('YERBA')] : []);
});

test('a screen that grows dark ends the wait and not the print: the phone is asked, and gets no second label', async () => {
  // With no answer set the call stays open, as when the screen goes dark in the middle of a print.
  phoneAnswers.delete('label_print_immediate');
  await print().prepare(barcode);
  const save = nextSave();
  const outcome = print().start(save, accepted);
  await vi.waitFor(() => expect(printed().length).toBe(1));
  pretendHidden(true);
  leavePhonePort();
  // Not awaited, because the label's end isn't known yet. The save has to be noted as confirmed
  // all the same.
  void print().saved({ ...save, savedProductVersion: 'v2' });
  expect(print().status(save.saveRequestId)).toMatchObject({ state: 'printing', saveState: 'confirmed' });
  phoneAnswers.set('label_print_immediate', { status: 'SUBMITTED_TO_OS', problem: '' });
  pretendHidden(false);
  expect(await outcome).toMatchObject({ status: 'SUBMITTED_TO_OS' });
  // The second call carries the id alone: it asks about the label and doesn't send it again.
  expect(printed()[1]?.label).toEqual({ save_request_id: save.saveRequestId });
  // Noting the end of the print mustn't write over the confirmation that came in meanwhile.
  expect(print().status(save.saveRequestId)).toMatchObject({ state: 'accepted', saveState: 'confirmed' });
});

test('the phone’s app hears of a save as soon as it can, while its owner is signed in', async () => {
  phoneAnswers.set('label_mark_immediate_save', new Error('busy'));
  await print().prepare(barcode);
  const save = nextSave();
  await print().start(save, accepted);
  await print().saved({ ...save, savedProductVersion: 'v2' });
  await vi.waitFor(() => expect(marks().length).toBe(1));
  phoneAnswers.set('label_mark_immediate_save', {});
  // The last part stands for who is signed in. With another person there, the retry sends nothing.
  place = '7|lan||2';
  await print().retryPending();
  // The same shop, reached over the internet.
  place = '7|remote|https://shop|1';
  await print().retryPending();
  await print().retryPending();
  // Two calls in all: the one that failed and the first retry under the right person. The retry
  // after it finds nothing left to tell.
  expect(marks()).toEqual(['confirmed', 'confirmed']);
});

test('what a label needs is read once a minute, and counts for four', async () => {
  // Only the clock that measures age is faked; waiting works as usual.
  vi.useFakeTimers({ toFake: ['performance'] });
  expect(print().mode(barcode)).toBe('preparing');
  // Two calls at once and a third right after share a single reading.
  await Promise.all([print().prepare(barcode), print().prepare(barcode)]);
  await print().prepare(barcode);
  expect([print().mode(barcode), print().mode('7790002')]).toEqual(['local', 'preparing']);
  // 61 seconds make the reading due again, which gives the second call to the phone.
  vi.advanceTimersByTime(61_000);
  await print().prepare(barcode);
  expect(phoneCallsOf('label_prepare_immediate').length).toBe(2);
  // Four minutes after the second reading it no longer counts, and a label can't be started from
  // it.
  vi.advanceTimersByTime(240_000);
  expect(print().mode(barcode)).toBe('preparing');
  await expect(print().start(nextSave(), accepted)).rejects.toThrow('本机打印尚未准备好');
});

test.each([
  ['there is none', null],
  ['it has a QR code', { ...template, name: '二维码' }],
  [
    'it shows what the phone doesn’t know',
    { ...template, design_layout: { objects: [{ type: 'field', field: 'offer_terms' }] } } as LabelTemplate,
  ],
])('the server draws the label when %s', async (_, without) => {
  chosen = without;
  // False and "legacy" are no error: the caller is to take the other way.
  expect([await print().prepare(barcode), print().mode(barcode)]).toEqual([false, 'legacy']);
});

/**
 * Fits the same printer. As no default is stored here, neither of the two can be preferred.
 */
const second = beltProfile({ id: 'second' });
test.each<[string, () => unknown, string]>([
  ['it is off', () => phoneAnswers.set('label_connection_status', printerState({ phase: 'idle' })), '没有连接'],
  [
    'it was never set up',
    () => phoneAnswers.set('label_prepare_immediate', { ...context, profiles: [] }),
    '还没有设置',
  ],
  [
    'it has two settings',
    () => phoneAnswers.set('label_prepare_immediate', { ...context, profiles: [beltProfile(), second] }),
    '还没有设置',
  ],
  [
    'the record of the default one is damaged',
    () => localStorage.setItem(defaultPrinterKey(phoneScope()), '{"version":2}'),
    '默认打印机资料无效',
  ],
])('the printer isn’t ready while %s', async (_, happen, text) => {
  happen();
  await expect(print().prepare(barcode)).rejects.toThrow(text);
  // The mode stays "preparing" and not "legacy": a printer that isn't ready doesn't send the label
  // to the server.
  expect([print().error(), print().mode(barcode)]).toEqual([expect.stringContaining(text), 'preparing']);
});

test('the handheld’s own printer reaches only the middle of its roll', async () => {
  phoneAnswers.set('label_connection_status', printerState({ driver: 'sunmi_builtin_58' }));
  await print().prepare(barcode);
  await print().start(nextSave(), accepted);
  // On 58 mm of paper, 5 mm are left free on each side: 53 less 5 gives 48 mm to draw on.
  expect(render.mock.calls[0]?.[4]).toEqual({ left_mm: 5, right_mm: 53 });
});

test('labels of last month are forgotten, but for those that somebody must look at', () => {
  // The records are made 31 days old, so age alone would remove each one that doesn't say
  // otherwise.
  const month = 31 * 24 * 60 * 60 * 1000;
  const old = { version: 1, createdAt: Date.now() - month, saveState: 'confirmed', markPending: false };
  const keep = (id: string, changes: object) =>
    localStorage.setItem(recordKey(phoneScope(), id), JSON.stringify({ ...old, saveRequestId: id, ...changes }));
  keep('old', { state: 'accepted' });
  keep('unseen', { state: 'attention' });
  // This label came out, but the app hasn't been told of its save yet, and the record is what
  // remembers that.
  keep('untold', { state: 'accepted', markPending: true });
  keep('new', { state: 'accepted', createdAt: Date.now() });
  // Starting the page is what clears old records.
  startPage();
  const left = Object.keys(localStorage).filter((key) => key.startsWith(recordPrefix));
  // The save's id is the fifth part of the list in the key.
  expect(left.map((key) => JSON.parse(key.slice(recordPrefix.length))[4]).sort()).toEqual(['new', 'unseen', 'untold']);
});
