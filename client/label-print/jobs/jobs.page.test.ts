/*
 * Runs the label page against prepared server answers and checks what is sent, what the device
 * keeps and which keys are left. The tests press real keys in the markup of the panel and then
 * look at three places: page, localStorage and the requests recorded by sentTo. The answers map is
 * shared and read by path, so a test changes the course of events by setting another answer before
 * the next press. Calling load in the middle of a test stands for a restart, after which only
 * localStorage is left of what came before.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { LabelPreview, LabelPrintJob } from '../../../contract/label-print';
import { ApiError } from '../../core/requests/error';
import { provide, services } from '../../core/services';
import { element } from '../../ui/page-under-test';
import { itemWith, jobWith, sheetWith } from '../jobs-under-test';
import { forgetEverything, page } from '../workbench-state/page';
import { recoveryKey } from '../workbench-state/stored';
import { answers, beginLabels, printerProfile, scopeOf, sentTo } from '../workbench-under-test';
import markup from './panel.html?raw';
import { startJobs } from './start';

const preview: LabelPreview = {
  can_print: true,
  preview_sha256: 'seen',
  items: [{ product: { name: 'Yerba 1 kg' }, png_base64: 'iVBORw0KGgo=', selection: { copies: 1 } }],
};
const refusal = (status: number) => new ApiError(status, { message: `被拒绝 ${status}` });
/**
 * Status 0 stands for a request whose answer never arrived, so that the server may have acted on
 * it.
 */
const lostAnswer = () => refusal(0);
const key = (id: string) => element<HTMLButtonElement>(`#${id}`);
const status = () => page.statusText;
/**
 * Reads the storage directly and not through the page, so that a test sees what would survive a
 * restart; null if nothing is kept.
 */
const kept = () => JSON.parse(localStorage.getItem(recoveryKey(scopeOf('7'))) ?? 'null');

async function press(pressed: string | HTMLElement): Promise<void> {
  const target = typeof pressed === 'string' ? key(pressed) : pressed;
  // A user can't press a hidden or disabled key, so neither can a test: each press also checks
  // that the key was there to be pressed.
  expect(target.hidden || target.matches(':disabled')).toBe(false);
  target.click();
  // Steps run asynchronously; expectations after a press would come too early without this wait.
  await vi.waitFor(() => expect(page.busy).toBe(false));
}

/** As after a start of the page: what the device keeps is all there is. */
async function load(): Promise<void> {
  // Memory is emptied first, then scope and printer are put back, because the recovery is looked
  // up under the scope. The page counts as initialised only after the job is restored.
  forgetEverything();
  const profile = printerProfile();
  Object.assign(page, { scope: scopeOf('7'), profiles: [profile], profile });
  await services.restoreLabelJob();
  page.initialised = true;
  services.updateLabelControls();
}

function choose(...barcodes: string[]): void {
  // The total is that of this call alone, while the selection grows: choosing 7790001 and then
  // 7790002 leaves both selected.
  page.products.result = { query_id: 'query-1', total: barcodes.length };
  for (const barcode of barcodes) page.products.selected.add(barcode);
  services.updateLabelControls();
}

beforeEach(async () => {
  beginLabels();
  vi.stubGlobal('VarnoLabelTemplates', undefined);
  // The markup has to stand before startJobs, so that the elements it looks for exist; followJob,
  // for one, looks for #lpJob just once when it is called.
  document.body.innerHTML = `<p id="lpStatus"></p>${markup}`;
  startJobs();
  // The default answers describe a smooth run: selection, preview, a rendered job, and a dispatch
  // after which paper is awaited. A test replaces just the answer it is about.
  answers.set('selection', { items: [{ barcode: '7790001', gid: 1, expected_version: 'v1' }] });
  answers.set('previews', preview);
  answers.set('jobs', jobWith('RENDERED'));
  answers.set('jobs/job-1', jobWith('RENDERED'));
  answers.set('jobs/job-1/preview', preview);
  answers.set('jobs/job-1/dispatch', jobWith('SUBMITTED_TO_OS'));
  await load();
});

/**
 * Opens a job the way a restart does, from the id kept on the device, so that each test using it
 * goes through the recovery as well.
 */
async function openJob(job: LabelPrintJob): Promise<void> {
  answers.set('jobs/job-1', job);
  localStorage.setItem(recoveryKey(scopeOf('7')), JSON.stringify({ job_id: 'job-1' }));
  await load();
}

test('what was looked at comes out with one press, and is confirmed with another', async () => {
  choose('7790001');
  await press('lpPreview');
  await press('lpPrint');
  // The fallback makes a missing request fail at the comparison below, with a readable difference,
  // instead of at the destructuring.
  const [{ body } = { body: null }] = sentTo('jobs');
  expect(body).toEqual({
    request_id: expect.stringMatching(/^label-[0-9a-f]{32}$/),
    profile_id: 'profile-1',
    profile_version: '1',
    template_version_id: 'device',
    items: [{ barcode: '7790001', gid: 1, expected_version: 'v1', copies: 1 }],
    preview_sha256: 'seen',
  });
  // The request has been replaced by the id of the job, which is what a restart needs from now on.
  expect([status(), kept().job_id]).toEqual(['请核对实际纸张，再确认已出纸张数。', 'job-1']);

  answers.set('jobs/job-1/confirm-paper', jobWith('CONFIRMED_PRINTED'));
  await press('lpConfirmPaper');
  expect(sentTo('jobs/job-1/confirm-paper')[0]?.body).toMatchObject({
    items: [{ item_id: 'item-1', confirmed_copies: 1 }],
  });
  await press('lpNewBatch');
  expect([page.job, kept(), page.products.selected.size]).toEqual([null, null, 0]);
});

test('once all paper is confirmed, other products that are chosen are the next batch', async () => {
  await openJob(jobWith('CONFIRMED_PRINTED'));
  choose('7790001');
  // The first choice leaves the finished job open. Choosing 7790002 as well ends the batch, and
  // just that product stays selected for the next one.
  services.renderLabelBatch();
  expect(page.job?.id).toBe('job-1');
  choose('7790002');
  services.renderLabelBatch();
  expect([page.job, kept(), [...page.products.selected]]).toEqual([null, null, ['7790002']]);
});

test('who ends a batch leaves the job of another window alone', async () => {
  await openJob(jobWith('CONFIRMED_PRINTED'));
  // Stands for a second window that has since written its own job under the same key. Ending job-1
  // here must not erase that entry, or the other window would lose its job at a restart.
  localStorage.setItem(recoveryKey(scopeOf('7')), JSON.stringify({ job_id: 'job-2' }));
  await press('lpNewBatch');
  expect([page.job, kept()]).toEqual([null, { job_id: 'job-2' }]);
});

test('a lost answer is asked for again after a start, with the same request', async () => {
  choose('7790001');
  await press('lpPreview');
  answers.set('jobs', lostAnswer());
  await press('lpPrint');
  // There is no job to show, yet the page knows that one may exist and offers to ask again.
  expect([page.job, key('lpRecover').hidden]).toEqual([null, false]);
  await load();
  choose('7790001');
  // A new print is barred while the old request is unanswered; otherwise the same labels could
  // come out twice.
  expect(key('lpPrint').hidden).toBe(true);

  answers.set('jobs', jobWith('RENDERED'));
  await press('lpRecover');
  const [first, again] = sentTo('jobs').map(({ body }) => body);
  // The comparison covers request_id too, so the second request is the same one and not a new
  // order for the same products.
  expect(again).toEqual(first);
  // The recovered job is only rendered. It is looked at again and then continued, and the single
  // dispatch shows that recovering sends nothing to the printer by itself.
  await press('lpSend');
  await press('lpContinue');
  expect(sentTo('jobs/job-1/dispatch')).toHaveLength(1);
  expect(page.job?.status).toBe('SUBMITTED_TO_OS');
});

test.each([400, 404, 409, 410, 422])('a submission refused with %i leaves the page free', async (refused) => {
  choose('7790001');
  await press('lpPreview');
  answers.set('jobs', refusal(refused));
  await press('lpPrint');
  // These answers settle that no job was made, so the kept request goes, and the preview with it:
  // the labels have to be looked at again before lpPrint is free.
  expect([page.recovery, kept(), page.preview, status()]).toEqual([null, null, null, `被拒绝 ${refused}`]);
  await press('lpPreview');
  expect(key('lpPrint').disabled).toBe(false);
});

test.each([0, 401, 403, 408, 429, 503])(
  'after a failure with %i the job may exist, and is asked for again',
  async (failed) => {
    choose('7790001');
    await press('lpPreview');
    answers.set('jobs', refusal(failed));
    await press('lpPrint');
    await press('lpRecover');
    // With these failures it stays open whether the job was made. The second attempt fails in the
    // same way, and the request must still be kept after it.
    expect(sentTo('jobs')).toHaveLength(2);
    expect(kept().request_id).toMatch(/^label-/);
    // Nothing was sent to a printer yet, so that it can also be left alone.
    provide({ showVarnoConfirm: async () => true });
    await press('lpAbandon');
    expect([page.recovery, kept()]).toEqual([null, null]);
  },
);

test('a reprint whose answer is lost is made once; one that is refused leaves its job open', async () => {
  await openJob(jobWith('FAILED_BEFORE_SUBMIT'));
  answers.set('jobs/job-1/reprint', lostAnswer());
  await press('lpReprintMissing');
  // The restart comes between the lost answer and the second attempt, so the pending reprint has
  // to come from the device.
  await load();
  answers.set('jobs/job-2', jobWith('RENDERED', { id: 'job-2' }));
  answers.set('jobs/job-2/preview', preview);
  answers.set('jobs/job-1/reprint', jobWith('RENDERED', { id: 'job-2' }));
  await press('lpRecover');
  const [first, again] = sentTo('jobs/job-1/reprint').map(({ body }) => body);
  expect(again).toEqual(first);
  // The page has moved on to the new job, and nothing of the reprint is left pending.
  expect([page.job?.id, kept(), key('lpContinue').hidden]).toEqual([
    'job-2',
    { job_id: 'job-2', pending_reprint: null },
    false,
  ]);

  await openJob(jobWith('SUBMITTED_TO_OS'));
  answers.set('jobs/job-1/reprint', refusal(409));
  // Opens the fold of the product, where its reprint key is.
  element('#lpJob summary').click();
  await press(element('[data-lp-reprint-item]'));
  // A refusal clears the pending reprint but keeps job-1, whose paper can still be confirmed.
  expect([page.job?.id, page.pendingReprint, kept().pending_reprint]).toEqual(['job-1', null, null]);
  expect(key('lpConfirmPaper').disabled).toBe(false);
});

test('a job that the server no longer has doesn’t keep the page shut', async () => {
  answers.set('jobs/job-1', refusal(404));
  localStorage.setItem(recoveryKey(scopeOf('7')), JSON.stringify({ job_id: 'job-1' }));
  await load();
  expect([page.job, kept()]).toEqual([null, null]);
  choose('7790001');
  // Passes only if the key is free, which shows that the vanished job no longer blocks the page.
  await press('lpPreview');

  await openJob(jobWith('SUBMITTED_TO_OS'));
  // The same, but for a job that vanishes while it is open and not at the start.
  answers.set('jobs/job-1', refusal(410));
  await press('lpRefresh');
  expect([page.job, kept()]).toEqual([null, null]);
});

test('nothing is sent that the device can’t keep', async () => {
  choose('7790001');
  await press('lpPreview');
  const full = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError');
  });
  await press('lpPrint');
  full.mockRestore();
  // The request is written to the device before it is sent. If writing fails, no job is asked for
  // and no recovery is left behind; the next press works with the preview already seen.
  expect([sentTo('jobs'), page.recovery]).toEqual([[], null]);
  await press('lpPrint');
  expect(page.job?.status).toBe('SUBMITTED_TO_OS');
});

test.each([0, 502])('after an answer of %i nobody says that nothing was printed', async (failed) => {
  choose('7790001');
  await press('lpPreview');
  answers.set('jobs/job-1/dispatch', refusal(failed));
  await press('lpPrint');
  // Both keys for unsent labels are gone: offering to send again would claim that the first
  // attempt printed nothing.
  expect([page.statusIsError, key('lpSend').hidden, key('lpContinue').hidden]).toEqual([true, true, true]);
  expect(element('.label-jobs').textContent).toContain('不确定是否已经出纸');
  // The printer had got it all the same.
  answers.set('jobs/job-1', jobWith('SUBMITTED_TO_OS'));
  await press('lpRefresh');
  expect(key('lpConfirmPaper').hidden).toBe(false);
  // The refresh only asks for the state; the labels were dispatched once and not a second time.
  expect(sentTo('jobs/job-1/dispatch')).toHaveLength(1);
});

test('labels that were refused stay, are looked at again, and are printed once', async () => {
  choose('7790001');
  await press('lpPreview');
  answers.set('jobs/job-1/dispatch', refusal(403));
  await press('lpPrint');
  // Unlike a lost answer or a 502, a 403 settles that the printer got nothing, so the job goes
  // back to RENDERED and may be sent again.
  expect([page.job?.status, page.statusIsError]).toEqual(['RENDERED', true]);
  answers.set('jobs/job-1/dispatch', jobWith('SUBMITTED_TO_OS'));
  await press('lpSend');
  await press('lpContinue');
  expect(key('lpConfirmPaper').hidden).toBe(false);
});

test('paper that a stopped printer still has is not said to be out', async () => {
  // Two products are needed, because the key for ticking all of them appears from two undecided
  // labels on.
  const items = ['one', 'two'].map((item_id) => itemWith('SUBMITTED_TO_OS', { item_id }));
  await openJob(jobWith('SUBMITTED_TO_OS', { items, problem: '打印机已暂停' }));
  // A problem after the handover puts the job in doubt, so nothing is ticked by itself. With no
  // paper to confirm, the refresh becomes the next step and a reprint is offered beside it.
  expect([key('lpConfirmPaper').hidden, key('lpRefresh').className, key('lpReprintMissing').hidden]).toEqual([
    true,
    expect.stringContaining('main'),
    false,
  ]);
  await press(element('[data-lp-all-out]'));
  expect(key('lpConfirmPaper').textContent).toBe('确认 2 件已出纸');
});

test('what came out of a printer is counted up to what was ordered, never down', async () => {
  const items = [itemWith('SUBMITTED_TO_OS', { copies: 5, confirmed_copies: 3 })];
  await openJob(jobWith('SUBMITTED_TO_OS', { items }));
  element('#lpJob summary').click();
  const count = element<HTMLInputElement>('[data-lp-count]');
  // With 3 of 5 confirmed, 2 would take paper back, 6 is more than was ordered, 3.5 isn't whole
  // and the empty field reads as NaN.
  for (const wrong of ['2', '6', '3.5', '']) {
    count.value = wrong;
    await press(element('[data-lp-confirm-item]'));
    expect(status()).toBe('累计已出纸张数不能减少或超过本任务张数');
  }
  answers.set('jobs/job-1/confirm', lostAnswer());
  count.value = '4';
  for (const _ of ['first', 'again']) await press(element('[data-lp-confirm-item]'));
  const bodies = sentTo('jobs/job-1/confirm').map(({ body }) => body);
  expect(bodies).toHaveLength(2);
  // After a lost answer the second press repeats the same body, so one confirmation isn't turned
  // into two different ones.
  expect(bodies[1]).toEqual(bodies[0]);
});

test('the places of a sheet are confirmed and printed again as they are ticked', async () => {
  // Place a is already confirmed; the other three are open and start out ticked, since the job has
  // no problem.
  const pages = [sheetWith('SUBMITTED_TO_OS', ['d', 'c', 'b', 'a'], ['a'])];
  await openJob(jobWith('SUBMITTED_TO_OS', { pages }));
  const tick = (slot: string) => element<HTMLInputElement>(`[data-lp-out][value="${slot}"]`).click();
  answers.set('jobs/job-1/pages/sheet-d/confirm', jobWith('SUBMITTED_TO_OS', { pages }));
  // A click on a ticked place takes the tick away, so b is the one that didn't come out.
  tick('b');
  await press(element('[data-lp-confirm-page]'));
  expect(sentTo('jobs/job-1/pages/sheet-d/confirm')[0]?.body).toMatchObject({ slots: ['c', 'd'] });
  for (const slot of ['c', 'd']) tick(slot);
  await press(element('[data-lp-confirm-page]'));
  expect(status()).toBe('请选择本页实际打印出的价签');
  // With nothing ticked the step stops on the page itself: the count of requests is still 1 from
  // before.
  expect(sentTo('jobs/job-1/pages/sheet-d/confirm')).toHaveLength(1);
});

test('the places of a sheet that was never sent are chosen for another print', async () => {
  const pages = [sheetWith('FAILED_BEFORE_SUBMIT', ['left', 'right'])];
  await openJob(jobWith('FAILED_BEFORE_SUBMIT', { pages, problem: '打印机不接收任务' }));
  answers.set('jobs/job-1/reprint', jobWith('RENDERED', { id: 'job-2' }));
  await press(element('[data-lp-reprint-page]'));
  // No tick was touched: both places are chosen from the start and go into the reprint.
  expect(sentTo('jobs/job-1/reprint')[0]?.body).toMatchObject({ items: [{ slots: ['left', 'right'] }] });
});

test('only what surely wasn’t printed is given up', async () => {
  provide({ showVarnoConfirm: async () => true });
  await openJob(jobWith('FAILED_BEFORE_SUBMIT'));
  // The server knows more than the page, which still shows the job as failed. Giving up has to
  // notice this and keep the job, because paper may exist.
  answers.set('jobs/job-1', jobWith('SUBMITTED_TO_OS'));
  await press('lpAbandon');
  expect([page.job?.status, key('lpAbandon').hidden]).toEqual(['SUBMITTED_TO_OS', true]);
  await openJob(jobWith('RENDERED'));
  await press('lpAbandon');
  expect([page.job, kept()]).toEqual([null, null]);
});
