/*
 * Works the phone's filters as a user would, by keys, rows and confirmation, while the replies are
 * laid ready in `answers.records` and the questions are read from `asked`. A test checks both
 * ends: what the query carried, and what keys and banner say once the reply was accepted or
 * refused. Page and listeners are shared by the tests, so choices have to be left behind by the
 * set-up before each one.
 */
import { beforeEach, expect, test } from 'vitest';
import { provide } from '../../core/services';
import { element, nextFrame } from '../../ui/page-under-test';
import { mpConsole } from '../console-state/state';
import { account, answers, asked, chooseShop, freshPage, pass, payment, showPanel } from '../console-under-test';
import { startPaymentFilters } from './start';

document.documentElement.classList.add('android-native-shell');

const key = (id: string): HTMLButtonElement => element<HTMLButtonElement>(`#${id}MultiButton`);
const text = (selector: string): string => element(selector).textContent.trim();
/**
 * Null means that the last question didn't carry the name at all: setCodes() deletes a parameter
 * whose list is empty instead of sending it blank.
 */
const sent = (...names: string[]): (string | null)[] => names.map((name) => asked.at(-1)?.query.get(name) ?? null);

/**
 * The second store has markup in its name to show that names end up as plain text. The terminal's
 * name is the machine translation that choicesOfSelect() puts right.
 */
const offers = {
  accounts: [account('7', '永兴'), account('8', '新华')],
  statuses: { approved: '成功', rejected: '失败' },
  stores: { 's:1': '总店', 's:2': '<b>分店' },
  pos_terminals: { p: '收音机 1' },
  multi_select_filters: ['direction' as const],
};

/**
 * The reply has to lie ready before `act` runs, since that is what starts the question.
 */
async function answer(reply: (typeof answers.records)[number], act: () => void): Promise<void> {
  answers.records = [reply];
  act();
  await pass(0);
}

/** Opens the dialog of a key, presses the rows and confirms. */
function choose(id: string, ...codes: string[]): void {
  key(id).click();
  const dialog = element<HTMLDialogElement>('dialog.option-dialog[open]');
  for (const code of codes) {
    // A press toggles its row, so pressing a code that is chosen already takes it away.
    dialog.querySelector<HTMLElement>(`:is([data-filter-choice="${code}"], [data-method="${code}"])`)?.click();
  }
  dialog.querySelector<HTMLElement>('[data-method-confirm]')?.click();
}

let shops = 0;

beforeEach(async () => {
  // A dialog of the test before hears of its end in the next frame.
  await nextFrame();
  freshPage();
  // Starting twice would append a second set of keys with the same ids and a second listener, so
  // it is done once for all tests.
  if (!document.querySelector('#mpStatusMultiButton')) startPaymentFilters();
  shops += 1;
  chooseShop(`filtered shop ${shops}`);
  showPanel();
  await answer(offers, () => void window.VarnoMPBroadcast?.load());
});

test('several of each kind are asked for together, and the keys say so', async () => {
  // The reply has to echo `selected_channels`, or methodsRefusal() would turn it down. Channels
  // are pressed as qr, transfer but sent as transfer,qr, whereas the stores below keep the order
  // of the presses; the comparison sorts both sides, so order never decides.
  await answer({ ...offers, selected_channels: ['transfer', 'qr'] }, () => choose('mpMethod', 'qr', 'transfer'));
  expect(sent('channel', 'direction', 'page')).toEqual(['transfer,qr', null, '1']);
  // With two stores asked for, all four kinds are compared, also the empty ones. A kind left out
  // of the echo would count as not applied.
  const stores = { direction: [], status: [], store: ['s:2', 's:1'], pos: [] };
  const reply = { ...offers, selected_channels: ['transfer', 'qr'], selected_filters: stores };
  await answer(reply, () => choose('mpStore', 's:2', 's:1'));
  expect(sent('channel', 'store')).toEqual(['transfer,qr', 's:2,s:1']);
  expect([key('mpMethod').textContent, key('mpStore').textContent, key('mpStore').title]).toEqual([
    '已选 2 种',
    '已选 2 项',
    '<b>分店、总店',
  ]);
});

test('what is chosen while the page still finds its shop is meant for that one', async () => {
  freshPage();
  provide({ selectedDatabaseResource: () => null });
  showPanel();
  await window.VarnoMPBroadcast?.load();
  key('mpMethod').click();
  element('[data-method="transfer"]').click();
  // Two replies: one for the question that follows once the shop is found, one for the confirmed
  // choice. As long as no owner is remembered, apply() doesn't reset, so the open dialog and its
  // pressed row outlast the first of them.
  answers.records = [offers, { ...offers, selected_channels: ['transfer'] }];
  chooseShop('found at last');
  await pass(400);
  element('#mpMethodMultiDialog[open] [data-method-confirm]').click();
  await pass(0);
  expect([sent('channel'), key('mpMethod').textContent]).toEqual([['transfer'], '转账']);
});

test('an answer that was chosen by something else is refused, and what was known stays', async () => {
  await answer({ ...offers, items: [payment()], total: 1 }, () => void window.VarnoMPBroadcast?.load());
  // Two directions are asked for and the reply doesn't name them as applied, so it is refused. The
  // total of 1 from the reply before must still stand, and the key keeps the choice that was asked
  // for.
  await answer({ ...offers, items: [], total: 0 }, () => choose('mpDirection', 'income', 'expense'));
  expect(text('#mpBanner')).toContain('没有按所选条件筛选');
  expect([text('#mpHistoryRetry'), mpConsole.snapshot?.total]).toEqual(['重新加载', 1]);
  expect(key('mpDirection').textContent).toBe('已选 2 项');
  // Pressing `expense` again removes it and leaves `income`. One of each kind needs no echo, so
  // this reply passes without one.
  await answer({ ...offers, total: 3 }, () => choose('mpDirection', 'expense'));
  expect([sent('direction'), key('mpMethod').textContent]).toEqual([['income'], '全部收款方式']);
  expect(text('#mpBanner')).not.toContain('筛选');
});

test('no more can be chosen than the computer takes', () => {
  key('mpDirection').click();
  const rows = (): HTMLButtonElement[] => [
    ...document.querySelectorAll<HTMLButtonElement>('#mpFiltersMultiDialog [data-filter-choice]'),
  ];
  // The first row is the choice of them all, which is selected while nothing else is.
  expect(rows().map(({ ariaSelected }) => ariaSelected)).toEqual(['true', 'false', 'false']);
  for (const code of ['income', 'expense'])
    rows()
      .find((row) => row.dataset.filterChoice === code)
      ?.click();
  expect(text('#mpFiltersMultiDialog [data-selected-count]')).toBe('已选 2 项，最多 2 项');
  // Closing without confirming throws the two presses away, so the key still names all.
  element<HTMLDialogElement>('#mpFiltersMultiDialog').close();
  expect(key('mpDirection').textContent).toBe('全部收支');
});

test('another store takes the terminals back, another account everything', async () => {
  await answer(offers, () => choose('mpPos', 'p'));
  expect([sent('pos'), key('mpPos').textContent]).toEqual([['p'], '刷卡机 1']);
  await answer(offers, () => choose('mpStore', 's:1'));
  // apply() sees that the stores went from none to s:1 and forgets the terminal before it writes
  // the query, so `pos` is missing from this very question.
  expect(sent('store', 'pos')).toEqual(['s:1', null]);
  await answer({ ...offers, selected_funding_sources: ['bank_account'] }, () => choose('mpFunding', 'bank_account'));
  const merchant = element<HTMLSelectElement>('#mpMerchant');
  merchant.value = '8';
  await answer(offers, () => merchant.dispatchEvent(new Event('change', { bubbles: true })));
  // The merchant is part of the owner that both filters remember; another one resets them before
  // anything is written.
  expect(sent('merchant', 'store', 'method', 'funding_source')).toEqual(['8', null, null, null]);
  expect([key('mpStore').textContent, key('mpFunding').textContent]).toEqual(['全部门店', '全部资金来源']);
});

test('a computer that takes one of each kind only leaves four keys at rest', async () => {
  await answer({ ...offers, multi_select_filters: [] }, () => void window.VarnoMPBroadcast?.load());
  const ids = ['mpDirection', 'mpMethod', 'mpFunding', 'mpStatus', 'mpStore', 'mpPos'];
  // An empty list makes allowsLists() false, which rests the listed filters. Ways to pay and
  // sources of funds aren't among them and stay usable.
  expect(ids.filter((id) => key(id).disabled)).toEqual(['mpDirection', 'mpStatus', 'mpStore', 'mpPos']);
});
