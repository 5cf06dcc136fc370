/*
 * Tests the phone's history through the whole console page: which queries it sends, what the fold
 * shows, and when it asks for changes again. Replies are laid out in answers, what was sent is
 * read back from asked, and pass moves the time on. The class of the phone shell is set before the
 * first page is made, because the summary mode attaches its listeners only if it finds the shell
 * when it starts.
 */
import { beforeEach, expect, test } from 'vitest';
import { services } from '../../core/services';
import { element } from '../../ui/page-under-test';
import {
  account,
  answers,
  asked,
  askedNames,
  chooseShop,
  freshPage,
  pass,
  payment,
  showPanel,
} from '../console-under-test';

document.documentElement.classList.add('android-native-shell');

const lastQuery = (...names: string[]): (string | null)[] => names.map((name) => asked.at(-1)?.query.get(name) ?? null);
const fold = (): HTMLElement => element('#mpHistoryToggle');
const change = async (id: string, value: string): Promise<void> => {
  const select = element<HTMLSelectElement>(`#${id}`);
  select.value = value;
  select.dispatchEvent(new Event('change', { bubbles: true }));
  await pass(0);
};

let shops = 0;
const accounts = [account('7', '永兴超市'), account('8', '新华批发')];
/**
 * The two replies differ above all in summary_only: after sums an unfolding has to load, after
 * list the movements are already there.
 */
const sums = { accounts, summary_only: true, total: 61, statuses: { approved: '成功' } };
const list = { ...sums, summary_only: false, items: [payment()], has_more: true };

beforeEach(async () => {
  freshPage();
  // What was folded out stays so for a shop.
  shops += 1;
  chooseShop(`phone shop ${shops}`);
  showPanel();
  answers.records = [sums];
  await window.VarnoMPBroadcast?.load();
});

test('the phone reads sums first, and the movements once they are unfolded', async () => {
  expect(lastQuery('page_size', 'summary_only')).toEqual(['30', 'true']);
  expect(fold().textContent).toBe('流水61 笔展开');
  answers.records = [list];
  fold().click();
  await pass(0);
  expect(lastQuery('summary_only')).toEqual(['false']);
  expect([fold().ariaExpanded, element('.mp-records').textContent]).toEqual([
    'true',
    expect.stringContaining('1.500,00'),
  ]);
  // Folding and unfolding again sends nothing, since the details are on the screen. The two
  // requests are the first load and the first unfolding.
  fold().click();
  fold().click();
  await pass(0);
  expect(askedNames().filter((name) => name === 'records')).toHaveLength(2);
});

test('another filter leads back to the first page, another account folds the list', async () => {
  answers.records = [list, { ...list, page: 2 }, list, sums];
  fold().click();
  await pass(0);
  element('#mpNext').click();
  await pass(0);
  expect(lastQuery('page')).toEqual(['2']);
  // The status belongs to the filters but not to the scope: page 2 falls back to 1, and the list
  // stays unfolded.
  await change('mpStatus', 'approved');
  expect(lastQuery('page', 'summary_only')).toEqual(['1', 'false']);
  // The merchant is part of the scope, so the list folds and only sums are asked for.
  await change('mpMerchant', '8');
  expect(lastQuery('page', 'summary_only')).toEqual(['1', 'true']);
  expect(fold().ariaExpanded).toBe('false');
});

test('what other filters chose is gone before their answer comes', async () => {
  answers.records = [{ ...list, totals: { ARS: { amount_minor: 150_000, count: 1 } } }];
  fold().click();
  await pass(0);
  // The single answer above has served the unfolding. What is checked now is the state in which
  // the change of filters leaves the page, with the old sum and movements cleared.
  await change('mpStatus', 'approved');
  expect(element('#mpStats').textContent).toBe('金额—正在读取笔数—正在读取');
  expect(element('.mp-records').textContent).not.toContain('1.500,00');
});

test('a sync is followed to its end, also when nothing else has changed', async () => {
  answers.changes = [{ syncing: true }, { syncing: false }];
  answers.records = [sums];
  asked.length = 0;
  // Marks a sync as running before the feed is scheduled, because schedule reads that mark once,
  // at its start.
  window.VarnoMPHistory?.syncStarted();
  services.scheduleChangeFeed();
  await pass(20);
  expect(lastQuery('syncing')).toEqual(['true']);
  expect(element('#mpBroadcast').hasAttribute('data-mp-sync-active')).toBe(true);
  // The first answer came at once and still says syncing, so the next question follows after 1000
  // ms. That one says the sync is over, which loads the records although nothing is marked as
  // changed.
  await pass(1000);
  expect(askedNames()).toEqual(['changes', 'changes', 'records']);
  expect(element('#mpBroadcast').hasAttribute('data-mp-sync-active')).toBe(false);
});

test('a server that holds no question is asked once a second, one that fails every ten', async () => {
  answers.changes = [{}, {}, () => Promise.reject(new TypeError('Failed to fetch'))];
  await pass(20);
  const count = (): number => askedNames().filter((name) => name === 'changes').length;
  expect(count()).toBe(1);
  // The questions fall at 20, 1020 and 2020 ms. This step ends at 2019, just before the third,
  // which fails.
  await pass(1999);
  expect(count()).toBe(2);
  await pass(1);
  expect(count()).toBe(3);
  const standing = (): string[] => ['#mpConnection', '#mpBanner'].map((id) => element(id).textContent ?? '');
  expect(standing()).toEqual(['到账通知中断', expect.stringContaining('正在自动重连')]);
  answers.records = [sums];
  // After a failure the records are loaded instead of another question for changes, exactly 10 000
  // ms later. Their reply clears the notice of the interruption.
  await pass(9999);
  expect(askedNames().at(-1)).toBe('changes');
  await pass(1);
  expect([askedNames().at(-1), ...standing()]).toEqual([
    'records',
    '定时核对官方记录',
    expect.stringContaining('共 61 笔'),
  ]);
});
