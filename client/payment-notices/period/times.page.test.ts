/*
 * Drives the time fields as a user would and checks which start and end the console's last request
 * carried. The helpers queue an answer, act on the page and let pending work run before anything
 * is compared. The first test begins without a shop; the others start from a shop with today
 * chosen, which on this page is 2026-03-09.
 */
import { beforeEach, describe, expect, test } from 'vitest';
import { provide } from '../../core/services';
import { element } from '../../ui/page-under-test';
import { answers, asked, chooseShop, freshPage, pass, showPanel } from '../console-under-test';
import { startTimeRange } from './times';

const field = (id: string): HTMLInputElement => element<HTMLInputElement>(`#${id}`);
/**
 * An end that wasn't sent, or a request that was never made, reads as null.
 */
const sent = (): (string | null)[] => ['start', 'end'].map((name) => asked.at(-1)?.query.get(name) ?? null);

/**
 * Setting `value` from code fires no event, so the change has to be dispatched by hand. The answer
 * is queued first because the change can set off a request at once.
 */
async function choose(id: string, value: string): Promise<void> {
  answers.records = [{}];
  field(id).value = value;
  field(id).dispatchEvent(new Event('change', { bubbles: true }));
  await pass(0);
}

async function press(preset: string): Promise<void> {
  answers.records = [{}];
  element(`[data-mp-preset="${preset}"]`).click();
  await pass(0);
}

/** The page has known no shop yet only once. */
test('a time that is chosen while the page still finds its shop is meant for that one', async () => {
  freshPage();
  startTimeRange();
  provide({ selectedDatabaseResource: () => null });
  showPanel();
  await press('today');
  await choose('mpStartAt', '2026-03-08T08:30');
  chooseShop('shop 1');
  await pass(400);
  // The start keeps its 08:30 after the shop is found, and the untouched end gets the last minute
  // of its day.
  expect([...sent(), field('mpStartAt').value]).toEqual(['2026-03-08T08:30', '2026-03-09T23:59', '2026-03-08T08:30']);
});

describe('in a shop', () => {
  beforeEach(async () => {
    freshPage();
    showPanel();
    await press('today');
  });

  test('whole days travel as days; once one end has a time, both have, and so has what is synced', async () => {
    expect(sent()).toEqual(['2026-03-09', '2026-03-09']);
    await choose('mpStartAt', '2026-03-08T08:30');
    expect(sent()).toEqual(['2026-03-08T08:30', '2026-03-09T23:59']);
    // A range from elsewhere brings days only; the times are added from the fields, 08:30 and
    // 23:59.
    const synced = window.VarnoMPTimeRange?.apply({ start: '2026-03-08', end: '2026-03-09' });
    expect(synced).toEqual({ start: '2026-03-08T08:30', end: '2026-03-09T23:59' });
    expect(element('#mpDateLabel').textContent).toBe('2026-03-08 08:30 至 2026-03-09 23:59');
  });

  test('another day keeps the time, a preset takes it back', async () => {
    await choose('mpEndAt', '2026-03-09T13:00');
    await choose('mpStart', '2026-03-07');
    // The new start day keeps the 00:00 its field already had. It is sent with a time because the
    // end's 13:00 is no longer a whole day.
    expect(sent()).toEqual(['2026-03-07T00:00', '2026-03-09T13:00']);
    await press('yesterday');
    expect(sent()).toEqual(['2026-03-08', '2026-03-08']);
  });

  test('another shop begins with whole days', async () => {
    await choose('mpStartAt', '2026-03-08T08:30');
    chooseShop('shop with other times');
    answers.records = [{}];
    await window.VarnoMPBroadcast?.load();
    // The days chosen in the former shop remain, 8 to 9 March; only 08:30 goes back to 00:00.
    expect([...sent(), field('mpStartAt').value]).toEqual(['2026-03-08', '2026-03-09', '2026-03-08T00:00']);
  });
});
