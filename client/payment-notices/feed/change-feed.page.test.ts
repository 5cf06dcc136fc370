/*
 * Plays scripted server replies to the payments console and checks which questions it asks, when,
 * and what it says aloud. Each test fills `answers.records` and `answers.changes`, opens the panel
 * and lets time pass. It then compares `askedNames()` and the spoken ids with the expected order.
 * Replies are used up in order, and a change question without a scripted reply leads to no further
 * request.
 */
import { beforeEach, describe, expect, test } from 'vitest';
import { element, pretendHidden } from '../../ui/page-under-test';
import {
  answers,
  asked,
  askedNames,
  chooseShop,
  freshPage,
  keepSettings,
  notice,
  pass,
  payment,
  refused,
  said,
  showPanel,
} from '../console-under-test';

const banner = (): string => element('#mpBanner').textContent ?? '';
const load = (): Promise<void> | undefined => window.VarnoMPBroadcast?.load();
const saidIds = (): (string | undefined)[] => said.mock.calls.map(([{ id }]) => id);

/**
 * The panel must be visible before the load: `mayListen` looks at it when the feed is scheduled
 * after the reply.
 */
async function open(): Promise<void> {
  showPanel();
  await load();
}

beforeEach(freshPage);

describe('what is said aloud', () => {
  test('is the payment that comes after the page was opened, once, though it is told twice', async () => {
    const old = payment({ id: 'old', sequence: 3 });
    const paid = payment({ id: 'new', sequence: 4 });
    // The first reply only sets the mark to 3. In the second, sequence 3 isn't above it but 4 is.
    // The third repeats the same id with sequence 5, which passes the mark and is held back by the
    // remembered key alone.
    answers.records = [
      { events: [old], event_sequence: 3 },
      { events: [old, paid], event_sequence: 4, change_cursor: 2 },
      { events: [{ ...paid, sequence: 5 }], event_sequence: 5, change_cursor: 3 },
    ];
    answers.changes = [{ changed: true }, { changed: true }];
    await open();
    expect(saidIds()).toEqual([]);
    await pass(100);
    expect(saidIds()).toEqual(['new']);
    // Whitespace is evened out, so the kind of space in the formatted sum doesn't matter.
    expect(notice.mock.calls.map(([text]) => text.replace(/\s/g, ' '))).toEqual(['二维码到账 $ 1.500,00 · MP钱包']);
    expect(asked.filter(({ name }) => name === 'records').map(({ query }) => query.get('after'))).toEqual([
      null,
      '3',
      '4',
    ]);
  });

  test.each([
    ['money paid out', { direction: 'expense', income_minor: 0 }],
    ['a payment that was refused', { status: 'rejected' }],
    ['a way to pay that isn’t announced', { channel: 'checkout' }],
  ] as const)('is never %s', async (_what, changes) => {
    answers.records = [{}, { events: [payment({ sequence: 1, ...changes })], event_sequence: 1 }];
    answers.changes = [{ changed: true }];
    await open();
    await pass(100);
    // The second `changes` shows that the payment did arrive and the feed went on, so the silence
    // comes from the filters.
    expect(askedNames()).toEqual(['records', 'changes', 'records', 'changes']);
    expect([said.mock.calls, notice.mock.calls]).toEqual([[], []]);
  });

  test('is nothing that came while nobody could see the page', async () => {
    answers.records = [{ event_sequence: 1 }, { events: [payment({ sequence: 2 })], event_sequence: 2 }];
    await open();
    await pass(100);
    // Hiding the page clears `announcedUpTo`, so the reply after the return counts as a first one
    // and only sets the mark, here to 2.
    pretendHidden(true);
    await pass(60_000);
    expect(askedNames()).toEqual(['records', 'changes']);
    pretendHidden(false);
    await pass(100);
    expect(askedNames()).toEqual(['records', 'changes', 'records', 'changes']);
    expect(said).not.toHaveBeenCalled();
  });
});

test('a payment is said although the page had lost sight of its shop when it came', async () => {
  answers.records = [{ event_sequence: 1 }, { events: [payment({ sequence: 2 })], event_sequence: 2 }];
  answers.changes = [
    async () => {
      // The shop vanishes while the question is open, so its answer is dropped and a load is
      // planned 3000 ms later. The same shop is back after about a second, so nothing is reset:
      // the mark is still 1 and sequence 2 is said.
      chooseShop('');
      return { changed: true };
    },
  ];
  await open();
  await pass(1000);
  chooseShop('shop 1');
  await pass(3000);
  expect(saidIds()).toEqual(['1001']);
});

describe('after an answer', () => {
  test.each([
    ['nothing new: the next question at once', { changed: false, cursor: 1 }, 20, 'changes'],
    ['something new: the records at once', { changed: true }, 0, 'records'],
    ['no position: the records after a while', { cursor: Number.NaN }, 5000, 'records'],
    ['a failure: the records after a while', refused(500, 'Ups'), 3000, 'records'],
  ])('%s', async (_what, answer, ms, next) => {
    answers.records = [{}];
    answers.changes = [answer];
    await open();
    // The first question goes out 20 ms after the records, so its answer is already handled when
    // the requests are counted.
    await pass(20);
    const before = askedNames().length;
    if (ms > 0) {
      await pass(ms - 1);
      expect(askedNames()).toHaveLength(before);
      await pass(1);
    }
    expect(askedNames().at(-1)).toBe(next);
  });

  // Events left over bring the next load after 10 ms, a running sync after 1000 ms.
  test('more events than fit in it, and a sync that runs, lead to the records without a question', async () => {
    answers.records = [{ has_more_events: true }, { syncing: true }, {}];
    await open();
    await pass(10);
    expect(askedNames()).toEqual(['records', 'records']);
    await pass(999);
    expect(askedNames()).toHaveLength(2);
    await pass(1);
    expect(askedNames()).toEqual(['records', 'records', 'records']);
  });

  test('records that fail although something is new are asked for every three seconds, not without end', async () => {
    answers.records = [{}, ...Array.from({ length: 20 }, () => refused(500, '服务器出错'))];
    answers.changes = Array.from({ length: 20 }, () => ({ changed: true }));
    await open();
    await pass(20);
    expect(banner()).toBe('服务器出错');
    // The first failure falls at 20 ms, the retries at 3020, 6020 and 9020. A failed load plans
    // another load, not a question, so `changes` appears once.
    await pass(9000);
    expect(askedNames()).toEqual(['records', 'changes', 'records', 'records', 'records', 'records']);
  });

  test('a right taken away leaves an empty page that says why, and no more questions', async () => {
    answers.records = [{ items: [payment()], total: 1 }];
    answers.changes = [refused(403, '店主已收回查看销售的权限')];
    await open();
    expect(element('#mpViewContent').textContent).toContain('1.500,00');
    // The reset keeps the scope, so the regular look at the shop finds nothing new and doesn't
    // load again.
    await pass(60_000);
    expect(askedNames()).toEqual(['records', 'changes']);
    expect(banner()).toBe('店主已收回查看销售的权限');
    expect(element('#mpViewContent').textContent).not.toContain('1.500,00');
  });
});

describe('who listens', () => {
  test.each([
    ['somebody who wants to hear of payments', { speech: true, notifications: false }, true],
    ['nobody when payments aren’t announced', { speech: false, notifications: false }, false],
  ])('while another page is open: %s', async (_who, settings, listens) => {
    // Settings must be kept before opening, because the first load adopts the scope and reads them
    // then.
    keepSettings(settings);
    answers.records = [{}, { events: [payment({ sequence: 1 })], event_sequence: 1 }];
    await open();
    showPanel(false);
    answers.changes = [{ changed: true }];
    await pass(1000);
    expect(saidIds()).toEqual(listens ? ['1001'] : []);
    expect(askedNames()).toHaveLength(listens ? 4 : 1);
  });

  test('after a reload nobody, unless the device has kept that payments are announced', async () => {
    await pass(2000);
    expect(askedNames()).toEqual([]);
    keepSettings({}, true);
    // The first shop was already asked about and declined. Only another scope makes the console
    // look at the saved choice again.
    chooseShop('shop 2');
    answers.records = [{}];
    await pass(2000);
    expect(askedNames()).toEqual(['records', 'changes']);
  });

  test('whoever waits at the till as soon as the line is back', async () => {
    answers.records = [{ event_sequence: 1 }, { events: [payment({ sequence: 2 })], event_sequence: 2 }];
    answers.changes = [refused(0, '网络已断开')];
    await open();
    await pass(20);
    // Without this event the next load would come only 3000 ms after the failure.
    window.dispatchEvent(new Event('online'));
    await pass(0);
    expect(saidIds()).toEqual(['1001']);
  });
});
