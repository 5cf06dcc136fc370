/*
 * Checks which single key a job offers next, when a job can be given up, and how the user's ticks
 * change both the wording and what is sent for confirmation. The cases build jobs from the shared
 * helpers and hand them to taskState, canAbandon and paperToConfirm without drawing a page. Ticks
 * are set through setOut, setAllOut and setMissingFrom before the state is asked again, so the
 * order of these calls is part of each case.
 */
import { expect, test } from 'vitest';
import type { LabelPrintJob } from '../../../contract/label-print';
import { canAbandon } from '../jobs-steps/statuses';
import { itemWith, jobWith, sheetWith } from '../jobs-under-test';
import { printerProfile } from '../workbench-under-test';
import { paperToConfirm, setAllOut, setMissingFrom, setOut } from './paper-choice';
import { type JobOnPage, taskState } from './task-state';

const reprint = { job_id: 'job-1', request_id: 'reprint-1', items: [{ item_id: 'item-1', copies: 1 }] };
/**
 * A page with nothing on it; each case names only what differs.
 */
const onPage = (changes: Partial<JobOnPage>): JobOnPage => ({
  job: null,
  batch: null,
  recovery: null,
  pendingReprint: null,
  continuedJob: null,
  ...changes,
});
/**
 * Undefined means that there is no state at all, null that there is a state but no key to press.
 * The table below relies on that difference.
 */
const next = (changes: Partial<JobOnPage>) => taskState(onPage(changes))?.control;
const two = [itemWith('SUBMITTED_TO_OS'), itemWith('CONFIRMED_PRINTED', { item_id: 'item-2' })];
/**
 * One line is done and the other never left. As not all lines are unsent, this takes the way
 * through stateOfPaper, which finds nothing to confirm and offers the reprint.
 */
const halfSent = [itemWith('CONFIRMED_PRINTED'), itemWith('FAILED_BEFORE_SUBMIT', { item_id: 'item-2' })];

// The order of the checks in taskState shows here: a pending reprint wins over a job whose paper
// could be confirmed, and a waiting dispatch or confirmation wins over the status of the lines.
// The last row casts a status that the types don't know, to see that it ends in a state without a
// key.
test.each<[string, Partial<JobOnPage>, string | null | undefined]>([
  ['nothing is being printed', {}, undefined],
  ['a submission has no answer', { recovery: { request_id: 'label-1' } }, 'lpRecover'],
  ['a reprint has no answer', { job: jobWith('SUBMITTED_TO_OS'), pendingReprint: reprint }, 'lpRecover'],
  [
    'a confirmation is on its way',
    { job: jobWith('SUBMITTED_TO_OS', { confirmation_sync_pending: true }) },
    'lpRefresh',
  ],
  [
    'no computer has taken it',
    { job: jobWith('DISPATCH_REQUESTED', { dispatch_status: 'WAITING_FOR_HOST' }) },
    'lpRefresh',
  ],
  ['the printer is getting it', { job: jobWith('SUBMITTING') }, 'lpRefresh'],
  ['paper came out', { job: jobWith('SUBMITTED_TO_OS') }, 'lpConfirmPaper'],
  ['nobody knows whether paper came out', { job: jobWith('DELIVERY_UNCERTAIN') }, null],
  ['the printer is off', { job: jobWith('SUBMITTED_TO_OS', { problem: '打印机没有反应' }) }, 'lpRefresh'],
  [
    'a phone’s printer has no paper left',
    {
      job: jobWith('SUBMITTED_TO_OS', {
        problem: '打印机缺纸',
        profile: printerProfile({ target_kind: 'ANDROID_BLUETOOTH' }),
      }),
    },
    null,
  ],
  ['half of it is confirmed', { job: jobWith('SUBMITTED_TO_OS', { items: two }) }, 'lpConfirmPaper'],
  [
    'the rest never went to the printer',
    { job: jobWith('DELIVERY_UNCERTAIN', { items: halfSent }) },
    'lpReprintMissing',
  ],
  ['it was never sent', { job: jobWith('RENDERED') }, 'lpSend'],
  ['its preview was looked at', { job: jobWith('RENDERED'), continuedJob: 'job-1' }, 'lpContinue'],
  ['another job’s preview was looked at', { job: jobWith('RENDERED'), continuedJob: 'job-0' }, 'lpSend'],
  ['the printer was off', { job: jobWith('FAILED_BEFORE_SUBMIT') }, 'lpReprintMissing'],
  ['all paper is confirmed', { job: jobWith('CONFIRMED_PRINTED') }, 'lpNewBatch'],
  ['it has no labels', { job: jobWith('CONFIRMED_PRINTED', { items: [] }) }, null],
  ['the server says a newer word', { job: jobWith('FOLDED' as 'CANCELLED') }, null],
])('when %s, one key is next', (_case, state, key) => expect(next(state)).toBe(key));

test('labels that the user misses are printed again once the others are confirmed', () => {
  const sheet = (confirmed: string[]): LabelPrintJob =>
    jobWith('SUBMITTED_TO_OS', { pages: [sheetWith('SUBMITTED_TO_OS', ['a', 'b', 'c'], confirmed)] });
  // The choice is kept by slot id apart from any job, so it holds for both jobs built below.
  setOut('b', false);
  // Of a, b and c, two count as out at first and b is missing. With a and c confirmed, 0 are left
  // to confirm and 1 to print again.
  const states = [sheet([]), sheet(['a', 'c'])].map((job) => taskState(onPage({ job })));
  expect(states.map((state) => [state?.control, state?.text])).toEqual([
    ['lpConfirmPaper', '确认 2 张价签已出纸'],
    ['lpReprintMissing', '补打没出纸的 1 张价签'],
  ]);
});

test('in doubt only what the user has seen has come out', () => {
  const items = ['first', 'second', 'third', 'fourth'].map((item_id) => itemWith('DELIVERY_UNCERTAIN', { item_id }));
  const job = jobWith('DELIVERY_UNCERTAIN', { items });
  // Asked anew each time, because the same job gives another answer after each change of the
  // ticks.
  const state = () => taskState(onPage({ job }));
  // Without a tick, a line in doubt counts neither as out nor as decided, so no key is next and
  // all 4 are offered for reprinting.
  expect([state()?.control, state()?.reprint]).toEqual([null, '补打未确认的 4 件']);
  // One press decides all four: first and second are out, third and fourth are missing.
  setMissingFrom(job, 'third');
  expect(state()?.text).toBe('确认 2 件已出纸');
  setAllOut(job);
  expect(state()?.text).toBe('确认 4 件已出纸');
  // Now 0 are out and 0 undecided, so the doubt is over and the reprint becomes the next step
  // itself.
  setMissingFrom(job, 'first');
  expect([state()?.control, state()?.text]).toEqual(['lpReprintMissing', '补打没出纸的 4 件']);
});

// The job's own status isn't enough: RENDERED is refused when a line was already submitted, when
// there are no lines, or while a dispatch or a result is still on its way.
test.each<[boolean, LabelPrintJob | null]>([
  [true, jobWith('RENDERED')],
  [true, jobWith('FAILED_BEFORE_SUBMIT')],
  [false, jobWith('RENDERED', { items: two })],
  [false, jobWith('RENDERED', { items: [] })],
  [false, jobWith('RENDERED', { dispatch_status: 'WAITING_FOR_HOST' })],
  [false, jobWith('RENDERED', { result_sync_pending: true })],
  [false, null],
])('that it can be given up is %s for %o', (isPossible, job) => expect(canAbandon(job)).toBe(isPossible));

test('where the paper has ended, everything from there on is missing', () => {
  const items = ['one', 'two', 'three'].map((item_id) => itemWith('SUBMITTED_TO_OS', { item_id }));
  const labels = jobWith('SUBMITTED_TO_OS', { items });
  setMissingFrom(labels, 'two');
  expect(paperToConfirm(labels)).toEqual([{ item_id: 'one', confirmed_copies: 1 }]);
  const pages = [['v', 'w'], ['x', 'y'], ['z']].map((slots) => sheetWith('SUBMITTED_TO_OS', slots));
  const sheets = jobWith('SUBMITTED_TO_OS', { pages });
  // On sheets the id is that of a page, and the pages after it go too: x, y and z are missing. A
  // page with nothing to confirm is left out of the result instead of appearing with an empty
  // list.
  setMissingFrom(sheets, 'sheet-x');
  expect(paperToConfirm(sheets)).toEqual([{ page_id: 'sheet-v', slots: ['v', 'w'] }]);
});
