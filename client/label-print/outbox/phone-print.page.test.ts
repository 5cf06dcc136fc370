/*
 * Sends staged labels through a real outbox, with the wait for the printer and the print function
 * that belong to it, while phone and server answer from tables that the tests fill. Timers are
 * faked, so the pauses between two looks at the printer pass on command. The hold after a failed
 * label is kept in the module under test and not in the outbox, so it would last from one test to
 * the next if the setup didn't lift it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { PosProduct } from '../../../contract/editor';
import type { LabelTemplate } from '../../../contract/label-layout';
import { provide, type Services } from '../../core/services';
import { pretendHidden } from '../../ui/page-under-test';
import { jobWith } from '../jobs-under-test';
import { beginPhone, beltProfile, phoneAnswers, phoneCallsOf, printerState } from '../phone-under-test';
import type { StagedPrintRow } from '../services';
import { answers, beginLabels, sentTo } from '../workbench-under-test';
import { createOutbox, type Outbox } from './outbox';
import { printStagedLabel, tryPrinterAgain, whenPrinterReady } from './phone-print';

const template: LabelTemplate = {
  ...{ id: 't', name: '货架', width: 60, height: 40, margin: 2 },
  ...{ nameFont: 12, priceFont: 36, specFont: 10 },
};
/**
 * label('1') has the barcode 7790001 and the gid 1. As it carries a version, printing skips the
 * question whether the database still has the same product.
 */
const label = (id: string) => ({
  ...{ id, identity: 'ana', barcode: `779000${id}`, gid: Number(id), target: 'bluetooth' as const },
  savedProductVersion: 'v1',
});

let rows: Map<string, StagedPrintRow>;
let context: { identity: string; online: boolean };
let outbox: Outbox;

const states = () => [...rows.values()].map(({ state }) => state);
const printed = () => phoneCallsOf('print_editor_job').length;
/**
 * Resolves once the labels are staged, not when they are printed: tests go on while the labels
 * still wait.
 */
const enqueue = (...ids: string[]) => Promise.all(ids.map((id) => outbox.enqueue(label(id))));
/** For as long as the phone takes to look again twice. */
const later = () => vi.advanceTimersByTimeAsync(5000);

beforeEach(async () => {
  // Only these two are faked; promises and the date go on as usual.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  beginLabels();
  beginPhone();
  vi.stubGlobal('VarnoLabelTemplates', { getDefault: () => template, refresh: () => {} });
  vi.stubGlobal('VarnoImmediateProductPrint', undefined);
  answers.set('editor-jobs', jobWith('RENDERED', { profile: beltProfile() }));
  phoneAnswers.set('print_editor_job', { status: 'SUBMITTED_TO_OS', problem: '' });
  [rows, context] = [new Map(), { identity: 'ana', online: true }];
  provide({ productSaveQueueContext: () => ({ ...context, scope: '', editorScope: '' }) });
  outbox = createOutbox({
    store: {
      list: async () => [...rows.values()],
      async transaction(key, update) {
        const row = update(rows.get(key) ?? null);
        if (row) rows.set(key, row);
        return row;
      },
    },
    context: () => context,
    print: printStagedLabel,
    whenReady: whenPrinterReady,
  });
  // Lifts a hold left by an earlier test. It throws unless the line is up and the printer
  // connected, so it has to follow the answers and services set above.
  await tryPrinterAgain();
});
afterEach(() => {
  // A test that stops while the screen is dark would otherwise hold back the labels of the next
  // one.
  pretendHidden(false);
  vi.useRealTimers();
});

test.each<[string, () => unknown, () => unknown]>([
  [
    'the printer is off',
    () => phoneAnswers.set('label_connection_status', printerState({ phase: 'idle', bluetooth_address: '' })),
    () => phoneAnswers.set('label_connection_status', printerState()),
  ],
  ['the screen is dark', () => pretendHidden(true), () => pretendHidden(false)],
  [
    'the line is lost again',
    () => Object.assign(context, { online: false }),
    () => Object.assign(context, { online: true }),
  ],
])('labels wait while %s, and then each comes out once', async (_, begin, end) => {
  begin();
  await enqueue('1', '2', '3');
  // Within these 5000 ms the labels look again at 2000 and at 4000 ms, and neither look may print.
  await later();
  expect([printed(), states()]).toEqual([0, ['waiting', 'waiting', 'waiting']]);
  end();
  await later();
  await vi.waitFor(() => expect(states()).toEqual(['done', 'done', 'done']));
  // Exactly one call for each label, however often it has looked.
  expect(printed()).toBe(3);
});

test('an empty roll costs one label a look at the paper: the others follow once somebody has put in a new one', async () => {
  // This status ends in a LabelNotOut, which sets the hold: label 1 goes to attention, while 2 and
  // 3 stay in whenPrinterReady.
  phoneAnswers.set('print_editor_job', { status: 'FAILED_BEFORE_SUBMIT', problem: '打印机缺纸，没有打印。' });
  await enqueue('1', '2', '3');
  await vi.waitFor(() => expect([printed(), states()]).toEqual([1, ['attention', 'waiting', 'waiting']]));
  expect([...rows.values()][0]?.error).toBe('打印机缺纸，没有打印。');
  phoneAnswers.set('print_editor_job', { status: 'SUBMITTED_TO_OS', problem: '' });
  // Lifts the hold but prints nothing itself. The waiting labels notice at their next look, so
  // time has to pass after it.
  await tryPrinterAgain();
  await later();
  await vi.waitFor(() => expect(states()).toEqual(['attention', 'done', 'done']));
  // One failed call and two good ones: label 1 isn't tried again.
  expect(printed()).toBe(3);
});

test('a product that was changed since keeps nobody back', async () => {
  answers.set('editor-jobs', ({ body }: { body: string }) => {
    // An ordinary error, unlike LabelNotOut, sets no hold, so label 2 goes on.
    if (JSON.parse(body).items[0].gid === 1) throw new Error('商品已变化');
    return jobWith('RENDERED', { profile: beltProfile() });
  });
  await enqueue('1', '2');
  await vi.waitFor(() => expect(states()).toEqual(['attention', 'done']));
});

test.each([
  ['the same product', { gid: 1, barcode: '7790001' }, 'done'],
  ['another product by now', { gid: 9, barcode: '7790001' }, 'attention'],
])('a label of an unknown version is for what the database has: %s', async (_, product, state) => {
  // Answers the question by barcode that a label without a version leads to. The staged gid is 1,
  // so a product with gid 9 is refused.
  provide({ api: (async () => product as PosProduct) as unknown as Services['api'] });
  answers.set('products', { query_id: 'q', total: 1, items: [product], next_cursor: null });
  answers.set('selection', { items: [{ ...product, expected_version: 'now' }] });
  answers.set('previews', { can_print: true, preview_sha256: 'seen' });
  answers.set('jobs', jobWith('RENDERED', { profile: beltProfile() }));
  phoneAnswers.set('print', { status: 'SUBMITTED_TO_OS' });
  // Takes out the version and keeps the rest.
  const { savedProductVersion, ...unknown } = label('1');
  await outbox.enqueue(unknown);
  await vi.waitFor(() => expect(states()).toEqual([state]));
  // The refusal comes before a job is made, so nothing may have been sent.
  expect(sentTo('jobs')).toHaveLength(state === 'done' ? 1 : 0);
});
