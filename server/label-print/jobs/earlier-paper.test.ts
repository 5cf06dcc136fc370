/*
 * Prints labels again while the paper of the first time still waits in a paused queue, then looks
 * at the queue and the stored jobs for what became of the first ones. Everything goes through the
 * server's own requests: two waiting labels make a job, which is dispatched, and the reprint is
 * dispatched after it. The tests share one shop and one queue, so paper that one leaves behind
 * counts in the next.
 */
import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest';
import type { LabelPrintJob, PrinterProfile } from '../../../contract/label-print';
import { startTestShop, type TestShop } from '../../shop-under-test';
import { hasPrintSystem, TestPrintSystem } from '../printing/print-system-under-test';
import { changeStore, LabelPerson } from '../printing-under-test';

describe.skipIf(!hasPrintSystem)('labels that are printed again while a printer is paused', () => {
  let system: TestPrintSystem;
  let shop: TestShop;
  let owner: LabelPerson;
  let profile: PrinterProfile;
  beforeAll(async () => {
    system = new TestPrintSystem();
    await system.addPrinter('pausada', 'zebra');
    await system.pause('pausada');
    shop = await startTestShop();
    owner = new LabelPerson(await shop.signedIn());
    profile = (await owner.saveProfile({ queue_name: 'pausada' })).body;
  });
  afterAll(async () => {
    await shop.close();
    await system.remove();
  });

  async function printTwo(): Promise<LabelPrintJob> {
    const { id } = await owner.newJob(profile, (await owner.waiting()).slice(0, 2));
    return (await owner.ofJob('dispatch', id)).body;
  }

  async function printAgain({ id, items }: LabelPrintJob): Promise<LabelPrintJob> {
    const missing = items.map(({ item_id, copies }) => ({ item_id, copies }));
    const { body } = await owner.ofJob('reprint', id, { request_id: `again ${id}`, items: missing });
    return (await owner.ofJob('dispatch', body.id)).body;
  }

  // A paused queue still accepts paper, so the job counts as submitted and its problem tells of
  // the pause.
  const isKnownToBePaused = { status: 'SUBMITTED_TO_OS', problem: expect.stringContaining('已暂停') };

  test('come out once', async () => {
    const first = await printTwo();
    expect(first).toMatchObject(isKnownToBePaused);
    const again = await printAgain(first);
    expect(again).toMatchObject(isKnownToBePaused);
    expect(again.earlier_may_come).toBeUndefined();
    expect(await system.waiting('pausada')).toHaveLength(1);
    expect((await owner.job(first.id)).body).toMatchObject({ status: 'CANCELLED', problem: '' });

    // This empties the queue for the next test, which counts two jobs in it. Pausing before the
    // problem is gone could keep this one there and make them three.
    await system.resume('pausada');
    await vi.waitFor(async () => expect((await owner.job(again.id)).body.problem).toBe(''), 10_000);
    await system.pause('pausada');
    for (const { item_id } of again.items)
      await owner.ofJob('confirm', again.id, { confirmation_id: item_id, item_id, confirmed_copies: 1 });
    // Though cancelled, the first job counts the copies that were confirmed for its reprint.
    expect((await owner.job(first.id)).body.status).toBe('CONFIRMED_PRINTED');
  });

  test('leave the others of their job in the queue, and say that the first ones come too', async () => {
    const first = await printTwo();
    // For the label left out, hasAllMissing compares 0 ordered with 1 missing, so the whole
    // earlier job stays in the queue.
    const again = await printAgain({ ...first, items: first.items.slice(1) });
    expect(again).toMatchObject({ ...isKnownToBePaused, earlier_may_come: true });
    expect(await system.waiting('pausada')).toHaveLength(2);
    expect((await owner.job(first.id)).body.status).toBe('SUBMITTED_TO_OS');
  });

  test('come out once, though a try in between never got to the printer', async () => {
    const first = await printTwo();
    const items = first.items.map(({ item_id, copies }) => ({ item_id, copies }));
    const { body: unsent } = await owner.ofJob('reprint', first.id, { request_id: 'unsent', items });
    changeStore(
      shop,
      `UPDATE label_jobs SET job = json_set(job, '$.status', 'FAILED_BEFORE_SUBMIT') WHERE id = '${unsent.id}'`,
    );
    // From the new job takeEarlierBack steps over the unsent one and reaches the first, whose
    // paper still waits.
    await printAgain(unsent);
    expect((await owner.job(first.id)).body.status).toBe('CANCELLED');
  });
});
