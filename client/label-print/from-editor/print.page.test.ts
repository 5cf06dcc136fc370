/*
 * Tests printing from the product editor from its entry point down to the calls that leave the
 * page, with made-up answers for the server and the phone. Each test changes one answer, setting
 * or moment from a setup in which everything succeeds, then looks at what was sent and how often
 * the printer was called. Storage is the real one of the test page, so calling print twice in a
 * test shows what the record of a save prevents. The last two tests cover the computer's way and
 * the clearing of old records.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type { LabelTemplate } from '../../../contract/label-layout';
import { ApiError } from '../../core/requests/error';
import { jobWith } from '../jobs-under-test';
import { leavePhonePort } from '../phone-port/calls';
import { beginPhone, beltProfile, phoneAnswers, phoneCallsOf, phoneScope, printerState } from '../phone-under-test';
import { page } from '../workbench-state/page';
import { defaultPrinterKey, forgetOldPrints } from '../workbench-state/stored';
import { answers, beginLabels, printerProfile, sent, sentTo } from '../workbench-under-test';
import { printEditorProduct } from './print';

const barcode = '7790001';
/**
 * Names both product and version, so the item can be made without a lookup. Tests take one of them
 * away to force it.
 */
const save = { saveRequestId: 'save-1', expectedGid: 42, savedProductVersion: '2026-03-09T10:00:00Z' };
const item = { barcode, gid: 42, expected_version: save.savedProductVersion, copies: 1 };
const template: LabelTemplate = {
  ...{ id: 't', name: '货架', width: 60, height: 40, margin: 2 },
  ...{ nameFont: 12, priceFont: 36, specFont: 10 },
};
/**
 * A template with a grid of labels on one sheet of paper, which a label printer has to refuse.
 */
const sheet = {
  schema: 1 as const,
  paper: { width_mm: 210, height_mm: 297, margin_mm: 5, orientation: 'portrait' as const },
  label: { width_mm: 60, height_mm: 40 },
  grid: { rows: 2, columns: 2 },
  objects: [],
};
const useTemplate = (chosen: LabelTemplate | null) =>
  vi.stubGlobal('VarnoLabelTemplates', { getDefault: () => chosen, refresh: () => {} });
/**
 * Writes the stored choice that both the choice of printer and the guard read.
 */
const chooseDefault = (id: string) =>
  localStorage.setItem(defaultPrinterKey(phoneScope()), JSON.stringify({ version: 1, profile_id: id }));

const print = (options = {}, isCurrent = () => true) =>
  printEditorProduct(barcode, 'bluetooth', isCurrent, { ...save, ...options });
/**
 * Counts both phone actions, so a label can't slip by through the other one.
 */
const printed = () => [...phoneCallsOf('print'), ...phoneCallsOf('print_editor_job')].length;

beforeEach(() => {
  beginLabels();
  beginPhone();
  chooseDefault('belt');
  useTemplate(template);
  // Without this object the entry point has nobody to hand the save to and goes its own way.
  vi.stubGlobal('VarnoImmediateProductPrint', undefined);
  // The job has to name the same printer as the chosen profile, or printJob stops before it is
  // sent.
  const job = jobWith('RENDERED', { profile: beltProfile() });
  answers.set('editor-jobs', job);
  answers.set('previews', { can_print: true, preview_sha256: 'seen' });
  answers.set('jobs', job);
  answers.set('products', { query_id: 'q', total: 1, items: [{ barcode, gid: 42 }], next_cursor: null });
  // Differs from the version in the save, so a job shows which way its item came.
  answers.set('selection', { items: [{ barcode, gid: 42, expected_version: 'now' }] });
  phoneAnswers.set('print_editor_job', { status: 'SUBMITTED_TO_OS' });
  phoneAnswers.set('print', { status: 'SUBMITTED_TO_OS' });
});

test('the label shows the version that was saved, and comes out once for each save', async () => {
  expect(await print()).toBe(true);
  expect(sentTo('editor-jobs')).toMatchObject([{ body: { profile_id: 'belt', items: [item] } }]);
  // No product lookup and no preview: the save said enough.
  expect(sent.map(({ path }) => path).sort()).toEqual(['editor-jobs', 'profiles', 'scope']);
  expect(await print()).toBe(true);
  // The second call found the record at "accepted" and reported success without a job or a print.
  expect([sentTo('editor-jobs').length, printed()]).toEqual([1, 1]);
  // Another save name makes another key, so the same product may be printed again.
  await print({ saveRequestId: 'save-2' });
  expect(printed()).toBe(2);
});

// The second case is one character over the 200 that a version may have; it is treated like a
// missing one, not as an error.
test.each([
  ['no version', { savedProductVersion: undefined }],
  ['an impossible version', { savedProductVersion: 'x'.repeat(201) }],
  ['no product', { expectedGid: undefined, pendingHistory: true }],
])('a save that names %s has its product looked up', async (_, options) => {
  await print(options);
  const [{ path } = { path: '' }] = sentTo('products');
  // Only the save with pending history searches from the early start date. The others start at
  // today's midnight.
  expect(new URLSearchParams(path.split('?')[1]).get('start_at')?.slice(0, 4) === '1753').toBe(
    'pendingHistory' in options,
  );
  // The looked-up version isn't the one the save named, so the job goes through the preview and
  // carries its hash.
  expect(sentTo('jobs')).toMatchObject([
    { body: { items: [{ ...item, expected_version: 'now' }], preview_sha256: 'seen' } },
  ]);
  expect(phoneCallsOf('print').length).toBe(1);
});

// The save is complete here; it is the 405 that leads to the preview. One request id in both
// attempts lets the server see them as one.
test('a server that wants a preview gets one, for the same request', async () => {
  answers.set('editor-jobs', new ApiError(405, { message: 'Method Not Allowed' }));
  await print();
  const [first, second] = [...sentTo('editor-jobs'), ...sentTo('jobs')].map(
    ({ body }) => body as { request_id: string },
  );
  expect(second?.request_id).toBe(first?.request_id);
  expect(phoneCallsOf('print').length).toBe(1);
});

test('the printer is set to the default template before it prints', async () => {
  // The profile's paper has to become 50 mm wide instead of 60, which makes a save of the profile
  // necessary.
  useTemplate({ ...template, width: 50 });
  answers.set('profiles', ({ method }: { method?: string }) =>
    method === 'PUT' ? beltProfile({ version: '2' }) : { profiles: [beltProfile()] },
  );
  await print();
  expect(sentTo('profiles').at(-1)?.body).toMatchObject({
    expected_version: '1',
    profile: { paper: { width_mm: 50 } },
  });
  // The job names version 2, the one the server gave back, and not the version 1 that was read at
  // first.
  expect(sentTo('editor-jobs')).toMatchObject([{ body: { profile_version: '2' } }]);
});

/**
 * Makes the change while the server is making the job. The job then exists, and the guard just
 * before the printer has to catch it.
 */
const whileSubmitting = (change: () => void) => () =>
  void answers.set('editor-jobs', () => {
    change();
    return jobWith('RENDERED', { profile: beltProfile() });
  });

test.each<[string, () => void, string]>([
  [
    'there is no printer',
    () => phoneAnswers.set('label_connection_status', printerState({ phase: 'idle', bluetooth_address: '' })),
    '打印机没有连接',
  ],
  ['the printer was never set up', () => answers.set('profiles', { profiles: [] }), '请先保存这台蓝牙打印机的标签设置'],
  ['there is no template', () => useTemplate(null), '默认模板'],
  ['the template is a sheet', () => useTemplate({ ...template, design_layout: sheet }), '整张排版'],
  [
    'the product was changed by somebody else',
    () => answers.set('editor-jobs', new ApiError(409, { message: '商品已变化' })),
    '商品已变化',
  ],
  [
    'another template was chosen meanwhile',
    whileSubmitting(() => useTemplate({ ...template, name: '小' })),
    '默认模板已变化',
  ],
  ['another printer was chosen meanwhile', whileSubmitting(() => chooseDefault('other')), '默认打印机已变化'],
  ['the user has left', whileSubmitting(() => (page.leaveCount += 1)), '打印已停止'],
  [
    'the device keeps no record',
    () => {
      // All of it: something else may be written just now.
      const writing = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
        throw new Error('QuotaExceededError');
      });
      // Restored even when the test fails, or the tests after it couldn't store anything.
      onTestFinished(() => writing.mockRestore());
    },
    '本机没有保存打印记录',
  ],
])('nothing goes to the printer when %s', async (_, arrange, message) => {
  arrange();
  await expect(print()).rejects.toThrow(message);
  expect(printed()).toBe(0);
});

// The first guard stops this one, before a record or a job is made.
test('nothing goes to the printer for a save that counts no longer', async () => {
  await expect(print({}, () => false)).rejects.toThrow('打印已停止');
  expect(sentTo('editor-jobs')).toEqual([]);
});

// Three calls, one print. The first notes "attention", the second asks the phone and still learns
// nothing, and the third hears that the label was confirmed and turns the record to accepted.
test('a print of which nobody knows the end is never repeated by itself', async () => {
  phoneAnswers.set('print_editor_job', { status: 'DELIVERY_UNCERTAIN' });
  phoneAnswers.set('print_status', { status: 'DELIVERY_UNCERTAIN' });
  await expect(print()).rejects.toThrow('核对纸张');
  await expect(print()).rejects.toThrow('结果不清楚');
  expect(printed()).toBe(1);
  phoneAnswers.set('print_status', { status: 'CONFIRMED_PRINTED' });
  expect(await print()).toBe(true);
  expect(printed()).toBe(1);
});

test('a label that came out counts as printed, though the phone has no room left to note it', async () => {
  // Storage fails only from the moment of printing. The record and its job id were written before,
  // so the second call can settle the matter through print_status.
  phoneAnswers.set('print_editor_job', () => {
    vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
      throw new DOMException('full', 'QuotaExceededError');
    });
    return { status: 'SUBMITTED_TO_OS' };
  });
  phoneAnswers.set('print_status', { status: 'SUBMITTED_TO_OS' });
  for (const _ of ['first', 'again']) expect(await print()).toBe(true);
  vi.restoreAllMocks();
  expect(printed()).toBe(1);
});

test('a screen that grows dark while the label is printed loses nothing', async () => {
  // An answer that never comes; leaving the port ends the wait, and the status is asked for
  // instead.
  phoneAnswers.set('print_editor_job', () => new Promise(() => {}));
  phoneAnswers.set('print_status', { status: 'SUBMITTED_TO_OS' });
  const print1 = print();
  // The port may be left only after the label was sent, or another call would be the one cut
  // short.
  await vi.waitFor(() => expect(printed()).toBe(1));
  leavePhonePort();
  expect(await print1).toBe(true);
  expect(printed()).toBe(1);
});

// The save is handed over with its options, and neither phone action is called from here.
test('what the phone has drawn by itself is not printed again', async () => {
  const saved = vi.fn(async () => true);
  vi.stubGlobal('VarnoImmediateProductPrint', { has: (id: string) => id === 'save-1', saved });
  expect(await print()).toBe(true);
  expect(saved).toHaveBeenCalledWith(save);
  expect(printed()).toBe(0);
});

test('a computer prints through the page, one label after another', async () => {
  // The 7 is left from earlier work on the page; the job below has to ask for one copy.
  document.body.innerHTML = `<select id="lpProfile"><option value="office"></option></select><input id="lpCopies" value="7">`;
  const office = printerProfile({ id: 'office' });
  // The default is still the phone's printer, which is no queue. The office printer is taken
  // because it is the only one.
  Object.assign(page, { initialised: true, scope: phoneScope(), profiles: [office, beltProfile()] });
  answers.set('profiles', { profiles: [office, beltProfile()] });
  answers.set('jobs/job-1/dispatch', jobWith('SUBMITTED_TO_OS'));
  answers.set('jobs', jobWith('RENDERED'));
  expect(await printEditorProduct(barcode, 'computer')).toBe(true);
  expect(sentTo('jobs')).toMatchObject([{ body: { profile_id: 'office', items: [{ barcode, copies: 1 }] } }]);
  // The first job stays on the page until its paper is confirmed, and that blocks the second
  // label.
  await expect(printEditorProduct(barcode, 'computer')).rejects.toThrow(
    '已有打印任务待核对，本次商品已保存，未重复打印',
  );
  // Both the success and the refusal have to give back the busy flag and the count of running
  // prints.
  expect([sentTo('jobs').length, page.busy, page.directPrints]).toEqual([1, false, 0]);
});

test('the device forgets after a month what came out, and nothing else', () => {
  // Only the date is faked. The old records are 36 days old and the recent one 17.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-03-09T12:00:00Z') });
  const records = {
    old: { state: 'accepted', updated_at: Date.parse('2026-02-01') },
    'old-as-text': { state: 'accepted', updated_at: '2026-02-01T10:00:00Z' },
    recent: { state: 'accepted', updated_at: Date.parse('2026-02-20') },
    unclear: { state: 'attention', updated_at: Date.parse('2025-01-01') },
  };
  for (const [name, record] of Object.entries(records)) localStorage.setItem(`prints:${name}`, JSON.stringify(record));
  // The same old record under another prefix has to stay.
  localStorage.setItem('others:old', JSON.stringify(records.old));
  forgetOldPrints('prints:', ({ state }) => state === 'accepted');
  vi.useRealTimers();
  expect(
    Object.keys(localStorage)
      .filter((key) => /^(prints|others):/.test(key))
      .sort(),
  ).toEqual(['others:old', 'prints:recent', 'prints:unclear']);
});
