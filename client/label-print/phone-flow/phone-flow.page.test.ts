/*
 * Plays the phone's print page from its real panel markup down to the calls for the phone and the
 * server, which are answered from tables. beforeEach leaves one product chosen, a connected
 * default printer and the answers of a print that succeeds, so a test sets just what differs. Most
 * tests then press a key and look at the main key on offer, the hint and the calls that were sent.
 * Setting an answer anew between two presses moves the story on.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { LabelPrintBatch, LabelPrintJob, PrintStatus, TemplateKind } from '../../../contract/label-print';
import { ApiError } from '../../core/requests/error';
import { provide, services } from '../../core/services';
import { element } from '../../ui/page-under-test';
import markup from '../jobs/panel.html?raw';
import { startJobs } from '../jobs/start';
import { itemWith, jobWith } from '../jobs-under-test';
import { leavePhonePort } from '../phone-port/calls';
import {
  beginPhone,
  beltAddress,
  beltProfile,
  phoneAnswers,
  phoneCallsOf,
  phoneScope,
  printerState,
} from '../phone-under-test';
import { renderProfiles, selectProfile } from '../workbench-printer/profile-choice';
import { page } from '../workbench-state/page';
import { defaultPrinterKey } from '../workbench-state/stored';
import { answers, beginLabels, sentTo } from '../workbench-under-test';
import { printSavedProduct } from './saved-product';

const template = {
  id: 'own',
  name: '自己的',
  width: 60,
  height: 40,
  margin: 2,
  nameFont: 12,
  priceFont: 36,
  specFont: 10,
};
const profile = beltProfile();
/**
 * The profile is the default printer's, so a job made here belongs to the printer the page has
 * selected.
 */
const phoneJob = (status: PrintStatus, changes: Partial<LabelPrintJob> = {}) =>
  jobWith(status, { profile, ...changes });
const drawn = { can_print: true, preview_sha256: 'seen', items: [] };
const notices: string[] = [];
const hint = () => element('#lpFlowHint').textContent;
/**
 * Undefined when no main key is in view, which one test expects.
 */
const next = () => document.querySelector('.lp-keys .main:not([hidden])')?.textContent;

async function press(id: string): Promise<void> {
  const key = element<HTMLButtonElement>(`#${id}`);
  // A click on a disabled key does nothing, and one on a hidden key works though no user could
  // press it. Both have to fail here.
  expect(key.hidden || key.disabled).toBe(false);
  key.click();
  // The work goes on after the click has returned; its end shows in page.busy.
  await vi.waitFor(() => expect(page.busy).toBe(false));
}

beforeEach(() => {
  // Just the page's repeated looks run on a faked clock. setTimeout stays real, so the pauses of
  // connectPrinter do pass.
  vi.useFakeTimers({ toFake: ['setInterval'] });
  notices.length = 0;
  provide({ notice: (text: string) => void notices.push(text) });
  beginLabels();
  vi.stubGlobal('VarnoAndroid', {});
  vi.stubGlobal('VarnoLabelTemplates', { getDefault: () => template, refresh: () => {} });
  beginPhone();
  // The markup has to stand before startJobs, which sets the page up on it.
  document.body.innerHTML = `<div id="labels"><p id="lpStatus"></p><div id="labelPagePrint">${markup}</div></div>`;
  startJobs();
  Object.assign(page, { scope: phoneScope(), profiles: [profile], initialised: true });
  // Read twice in a print: to find the default profile, and as the text holdDefaults compares
  // later.
  localStorage.setItem(defaultPrinterKey(phoneScope()), JSON.stringify({ version: 1, profile_id: profile.id }));
  answers.set('profiles', { profiles: [profile] });
  answers.set('selection', { items: [{ barcode: '7790001', gid: 1, expected_version: 'v1' }] });
  answers.set('previews', drawn);
  // The server's job stays RENDERED; that it went to the printer is known from the phone's answer
  // below.
  answers.set('jobs', phoneJob('RENDERED'));
  answers.set('jobs/job-1', phoneJob('RENDERED'));
  phoneAnswers.set('print', phoneJob('SUBMITTED_TO_OS'));
  renderProfiles();
  selectProfile(profile.id);
  page.products.result = { query_id: 'query-1', total: 1 };
  page.products.rows = [
    { barcode: '7790001', gid: 1, label_pending: true, name: 'Yerba' } as (typeof page.products.rows)[0],
  ];
  page.products.queryOf.set('7790001', 'query-1');
  page.products.selected.add('7790001');
  // The state was written straight into the page, so its keys have to be brought up to date by
  // hand.
  services.updateLabelControls();
});

afterEach(() => {
  vi.useRealTimers();
});

test('one press connects the printer and prints what is chosen; another one confirms the paper', async () => {
  let state = printerState({ phase: 'idle', bluetooth_address: '' });
  phoneAnswers.set('label_connection_status', () => state);
  phoneAnswers.set('label_connect_saved', () => {
    state = printerState();
    // Says connecting although the state is connected by now, so connectPrinter has to pause once
    // and learn the result from its next question.
    return printerState({ phase: 'connecting' });
  });
  expect(next()).toBe('打印 1 件');
  await press('lpPrint');
  expect(phoneCallsOf('label_connect_saved')).toMatchObject([{ bluetooth_address: beltAddress }]);
  expect(phoneCallsOf('print')).toMatchObject([{ job_id: 'job-1' }]);
  expect(next()).toBe('确认 1 件已出纸');

  // Nothing is left to sync here, so the page goes straight from the confirmation to the next
  // batch.
  phoneAnswers.set('confirm', { confirmation_sync_pending: false, all_confirmed: true });
  phoneAnswers.set('print_status', phoneJob('CONFIRMED_PRINTED'));
  await press('lpConfirmPaper');
  expect(phoneCallsOf('confirm')).toMatchObject([{ job_id: 'job-1', item_id: 'item-1', confirmed_copies: 1 }]);
  expect(next()).toBe('开始下一批');
});

test('whoever has connected a printer is asked for its paper, and not for a printer', () => {
  Object.assign(page, { profiles: [], profile: null });
  services.updateLabelControls();
  expect([next(), hint()]).toEqual(['添加打印机', expect.stringContaining('还没有打印机')]);
  // The list of saved printers is still empty. The phone's state alone turns the directions from
  // the printer to its paper.
  page.phoneStatus = printerState({ bluetooth_address: beltAddress });
  services.updateLabelControls();
  expect([next(), hint()]).toEqual(['选择标签纸', expect.stringContaining('打印机已连接')]);
});

test('of a printer whose paper may have ended its user hears that, and nothing is said to be out', async () => {
  // Handed over, but with a problem: the notice shows that problem in place of the status text,
  // and no key to confirm paper is offered.
  phoneAnswers.set('print', phoneJob('SUBMITTED_TO_OS', { problem: '打印机缺纸，请核对纸张。' }));
  await press('lpPrint');
  expect([notices, next()]).toEqual([['打印机缺纸，请核对纸张。'], undefined]);
});

// Each case has its name, the text expected in the hint and the change that brings it about.
test.each<[string, string, () => void]>([
  [
    'the printer is off',
    '打印机没有开',
    () => {
      // The idle phase leads to a connect request. Its answer, failed, is no connecting phase, so
      // connectPrinter doesn't poll and throws the phone's message.
      phoneAnswers.set('label_connection_status', printerState({ phase: 'idle' }));
      phoneAnswers.set('label_connect_saved', printerState({ phase: 'failed', message: '打印机没有开' }));
    },
  ],
  [
    'the user goes away',
    '已离开打印页面，打印已停止；商品保留待打印。',
    () => {
      // The previews are drawn after holdDefaults has noted the count, so the next check finds one
      // leave more than it noted.
      answers.set('previews', () => {
        page.leaveCount += 1;
        return drawn;
      });
    },
  ],
  [
    'another printer becomes the default',
    '默认打印机刚刚换了',
    () => {
      // Only the stored text changes, not the selected profile; the check compares that text with
      // the one it noted.
      answers.set('previews', () => {
        localStorage.setItem(defaultPrinterKey(phoneScope()), '{"version":1,"profile_id":"other"}');
        return drawn;
      });
    },
  ],
  [
    'another template becomes the default',
    '默认模板已变化，请重新预览。',
    () => {
      // The expected text isn't the one holdDefaults has for a template: previewLabels refuses
      // before the check at the end of the preparation is reached.
      answers.set('previews', () => {
        vi.stubGlobal('VarnoLabelTemplates', { getDefault: () => ({ ...template, name: '新的' }), refresh: () => {} });
        return drawn;
      });
    },
  ],
])('when %s, nothing is printed and the page says why', async (_case, message, happen) => {
  happen();
  await press('lpPrint');
  expect(hint()).toContain(message);
  // The print ends before its submission, so the server has made no job that would have to be
  // cleared up.
  expect([sentTo('jobs'), phoneCallsOf('print')]).toEqual([[], []]);
});

test('who has connected the first printer and not saved its paper is led back to it', () => {
  Object.assign(page, { profiles: [], profile: null, settingsChanged: true });
  services.updateLabelControls();
  expect([hint(), next()]).toEqual(['打印设置还没有保存，请先保存。', '打开打印设置']);
});

test('where several printers are saved and none is chosen, the page leads to them', () => {
  // The default is kept in storage and the selected printer on the page; both must go for none to
  // be chosen.
  localStorage.clear();
  page.profile = null;
  services.updateLabelControls();
  expect(next()).toBe('选择打印机');
});

test('a print whose answer the page has missed is asked about, and never sent again', async () => {
  // Without an answer the print stays open and the page busy. press would wait for its end, so the
  // key is clicked directly.
  phoneAnswers.delete('print');
  element('#lpPrint').click();
  await vi.waitFor(() => expect(phoneCallsOf('print')).toHaveLength(1));
  expect(hint()).toBe('正在送往打印机…');
  // Ends the open call without a result. Paper may or may not have come out, so the page offers to
  // ask for the state.
  leavePhonePort();
  await vi.waitFor(() => expect(page.busy).toBe(false));
  expect(next()).toBe('刷新状态');

  phoneAnswers.set('print_status', phoneJob('SUBMITTED_TO_OS'));
  services.resumeLabelJob();
  await vi.waitFor(() => expect(next()).toBe('确认 1 件已出纸'));
  await vi.waitFor(() => expect(hint()).toContain('请看打印出来的纸'));
  // Still the one from the first press: resuming asked for the job's status and sent nothing.
  expect(phoneCallsOf('print')).toHaveLength(1);
});

test('what came out is confirmed without a line, and reaches the shop later', async () => {
  await press('lpPrint');
  // The phone has taken the confirmation but the shop hasn't. The copy counts as confirmed at
  // once, and the next batch has to wait for the sync.
  phoneAnswers.set('confirm', { confirmation_sync_pending: true, all_confirmed: true });
  await press('lpConfirmPaper');
  expect([next(), page.job?.items[0]?.confirmed_copies]).toEqual(['同步出纸确认', 1]);
  phoneAnswers.set('print_status', phoneJob('CONFIRMED_PRINTED'));
  // Coming back online is enough to have the job looked at again; no key is pressed.
  window.dispatchEvent(new Event('online'));
  await vi.waitFor(() => expect(next()).toBe('开始下一批'));
});

test('labels that are missing are printed again with one press', async () => {
  await press('lpPrint');
  // One copy of three is confirmed, so 3 - 1 = 2 are missing, and that is what the reprint must
  // ask for.
  page.job = phoneJob('SUBMITTED_TO_OS', {
    items: [itemWith('SUBMITTED_TO_OS', { item_id: 'torn', copies: 3, confirmed_copies: 1 })],
  });
  services.renderLabelJob();
  element<HTMLInputElement>('[data-lp-out]').click();
  answers.set('jobs/job-1/reprint', phoneJob('RENDERED', { id: 'job-2' }));
  phoneAnswers.set('print', phoneJob('SUBMITTED_TO_OS', { id: 'job-2' }));
  await press('lpReprintMissing');
  expect(sentTo('jobs/job-1/reprint')[0]?.body).toMatchObject({ items: [{ item_id: 'torn', copies: 2 }] });
  // The copies come as a job of their own; the first job isn't sent twice.
  expect(phoneCallsOf('print').map(({ job_id }) => job_id)).toEqual(['job-1', 'job-2']);
});

test('what a phone can’t print because its price is an old one is shown with the new one, and printed then', async () => {
  phoneAnswers.set('print', new ApiError(409, { message: '“Yerba”刚有改动', code: 'PRODUCT_CHANGED' }));
  // The phone still has the job as RENDERED, so nothing of it was printed and it can be sent again
  // after a look.
  phoneAnswers.set('print_status', phoneJob('RENDERED'));
  answers.set('jobs/job-1/preview', {
    ...drawn,
    items: [{ product: { name: 'Yerba' }, png_base64: 'AA', selection: { copies: 1 } }],
  });
  await press('lpPrint');
  const sheet = element<HTMLDialogElement>('#lpPhonePreview');
  expect([sheet.open, element('#lpPhonePreviewProblem').textContent]).toEqual([true, '“Yerba”刚有改动']);
  phoneAnswers.set('print', phoneJob('SUBMITTED_TO_OS'));
  // The same job goes out from the sheet, now that the new price has been shown.
  element('#lpPhonePreviewPrint').click();
  await vi.waitFor(() => expect(next()).toBe('确认 1 件已出纸'));
});

/**
 * The groups stand in the order in which they are printed. Each job's id is the name of its kind,
 * so "normal" and "promo" serve as ids in the answers below.
 */
const batchOf = (normal: PrintStatus, promo: PrintStatus): LabelPrintBatch => ({
  batch_id: 'batch-1',
  groups: [['normal', normal] as const, ['promo', promo] as const].map(
    ([template_kind, status]: readonly [TemplateKind, PrintStatus]) => ({
      template_kind,
      job_id: template_kind,
      status,
      job: phoneJob(status, { id: template_kind }),
    }),
  ),
});

/**
 * Acts out a start of the page with an unfinished batch left in storage.
 */
async function openBatch(batch: LabelPrintBatch): Promise<void> {
  answers.set('batches/batch-1', batch);
  // The key must be the one the page uses for the signed-in account, or there is nothing to
  // restore.
  localStorage.setItem(
    'varno-label-recovery-v1:["demo","owner","7","device-1"]',
    '{"batch_id":"batch-1","job_id":"normal"}',
  );
  // Looks the job up at each question, so a test can exchange a group's job later and the phone
  // answers with the new one.
  phoneAnswers.set(
    'print_status',
    ({ job_id }: { job_id: unknown }) => batch.groups.find((group) => group.job_id === job_id)?.job,
  );
  for (const { job, job_id } of batch.groups) answers.set(`jobs/${job_id}`, job);
  await services.restoreLabelJob();
}

test('after a start the batch goes on with its next kind, once the one before is confirmed', async () => {
  await openBatch(batchOf('SUBMITTED_TO_OS', 'RENDERED'));
  expect(next()).toBe('确认 1 件已出纸');
  // Restores once more, as after another start, with the first group confirmed in the meantime.
  await openBatch(batchOf('CONFIRMED_PRINTED', 'RENDERED'));
  expect(next()).toBe('发送下一组价签');
  answers.set('batches/batch-1/groups/promo/prepare', batchOf('CONFIRMED_PRINTED', 'RENDERED'));
  phoneAnswers.set('print', phoneJob('SUBMITTED_TO_OS', { id: 'promo' }));
  await press('lpNextGroup');
  expect(phoneCallsOf('print')).toMatchObject([{ job_id: 'promo' }]);
  expect(next()).toBe('确认 1 件已出纸');
});

test('the next kind waits until the shop has heard of the paper before it, and is offered then by itself', async () => {
  const batch = batchOf('CONFIRMED_PRINTED', 'RENDERED');
  const [first] = batch.groups;
  // The paper is confirmed, but the shop hasn't heard of it: the sync key comes before the next
  // group.
  if (first) first.job = phoneJob('CONFIRMED_PRINTED', { id: 'normal', confirmation_sync_pending: true });
  await openBatch(batch);
  expect(next()).toBe('同步出纸确认');
  element('#labels').classList.add('active');
  if (first) first.job = phoneJob('CONFIRMED_PRINTED', { id: 'normal' });
  // Nobody presses a key. The page's own repeated look finds that the sync is done.
  vi.advanceTimersByTime(4000);
  await vi.waitFor(() => expect(next()).toBe('发送下一组价签'));
});

test('where a product has changed since, its group is shown again before it is printed', async () => {
  await openBatch(batchOf('CONFIRMED_PRINTED', 'RENDERED'));
  // Here the server refuses while the group is being prepared, so the phone has had no print call
  // when the sheet opens.
  const refusal = new ApiError(409, { message: '商品在预览后有改动', code: 'PRODUCT_CHANGED' });
  answers.set('batches/batch-1/groups/promo/prepare', refusal);
  answers.set('jobs/promo/preview', {
    ...drawn,
    items: [{ product: { name: 'Yerba' }, png_base64: 'AA', selection: { copies: 1 } }],
  });
  await press('lpNextGroup');
  expect([element<HTMLDialogElement>('#lpPhonePreview').open, phoneCallsOf('print')]).toEqual([true, []]);
  phoneAnswers.set('print', phoneJob('SUBMITTED_TO_OS', { id: 'promo' }));
  element('#lpPhonePreviewPrint').click();
  await vi.waitFor(() => expect(phoneCallsOf('print')).toMatchObject([{ job_id: 'promo' }]));
});

// Of two groups, splice(1) leaves one, while splice(2) takes nothing away and leaves both.
test.each([
  ['labels of one kind', (batch: LabelPrintBatch) => batch.groups.splice(1), 'normal'],
  ['labels that are printed again', (batch: LabelPrintBatch) => batch.groups.splice(2), 'again'],
])('%s can be given up when their printer doesn’t come back', async (_which, change, job_id) => {
  const batch = batchOf('RENDERED', 'RENDERED');
  change(batch);
  await openBatch(batch);
  provide({ showVarnoConfirm: async () => true });
  // With one group the key is there at once; with two it stays hidden while the job is part of the
  // batch.
  expect(element('#lpAbandon').hidden).toBe(batch.groups.length > 1);
  // The id "again" belongs to no group, which makes it a reprint beside the batch, and that one
  // can be given up.
  page.job = phoneJob('RENDERED', { id: job_id });
  phoneAnswers.set('print_status', page.job);
  services.updateLabelControls();
  await press('lpAbandon');
  // Job and batch are gone, but the product is still chosen and can be printed anew.
  expect([page.job, page.batch, next()]).toEqual([null, null, '打印 1 件']);
});

test('while paper waits for a look, a product that was just saved only joins the list', async () => {
  await press('lpPrint');
  // Drops the notice of the first print, so that what is left comes from the saved product.
  notices.length = 0;
  await printSavedProduct('7790002');
  expect(notices).toEqual(['商品已保存；已有打印任务待核对，本次商品保留待打印。']);
  // The count is still that of the first press; the saved product caused no print.
  expect(phoneCallsOf('print')).toHaveLength(1);
});
