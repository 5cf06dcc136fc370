/*
 * Puts stored jobs into the states that a sudden end or an absent computer leaves behind, and
 * checks what the server makes of them. The first test stops the shop and starts another on the
 * same data directory; the second moves the time of asking back instead of waiting. The first one
 * replaces the shared `shop`, so the second test and the closing at the end use the restarted one.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { PrinterProfile } from '../../../contract/label-print';
import { startTestShop, type TestShop } from '../../shop-under-test';
import { changeStore, LabelPerson, sheetsOf } from '../printing-under-test';

const otherShop = 'hongyun-avellaneda-3115';
let shop: TestShop;
beforeAll(async () => {
  shop = await startTestShop();
});
afterAll(() => shop.close());

async function personOf(
  username = 'demo',
): Promise<{ person: LabelPerson; profile: PrinterProfile; barcodes: string[] }> {
  const person = new LabelPerson(await shop.signedIn(username));
  return { person, profile: (await person.saveProfile()).body, barcodes: await person.waiting() };
}

test('a server that was killed finds every job, and prints none of them twice', async () => {
  const { person, profile, barcodes } = await personOf();
  const { request } = await person.preview(profile, await person.select(barcodes.slice(0, 1)));
  const created = (await person.submit(request)).body;
  const [asked, begun] = [
    await person.newJob(profile, barcodes.slice(1, 2)),
    await person.newJob(profile, barcodes.slice(2, 3)),
  ];
  // The rows are changed after the stop, so the next server finds them at its start and the old
  // one can't go on with them.
  await shop.stop();
  // As it was a moment before the end: one job was just asked for, another one on its way to the printer.
  for (const [id, status] of [
    [asked.id, 'DISPATCH_REQUESTED'],
    [begun.id, 'SUBMITTING'],
  ])
    changeStore(
      shop,
      `UPDATE label_jobs SET asked_at = ${Date.now()}, job = json_set(job, '$.status', '${status}') WHERE id = '${id}'`,
    );

  const { dataDir } = shop;
  shop = await startTestShop({ dataDir });
  const again = new LabelPerson(await shop.signedIn());
  expect((await again.submit(request)).body.id).toBe(created.id);
  // Nobody dispatches this job after the restart: the server goes on with it by itself, hence the
  // polling.
  await expect.poll(async () => (await again.job(asked.id)).body.status).toBe('SUBMITTED_TO_OS');
  expect((await again.job(begun.id)).body).toMatchObject({
    status: 'DELIVERY_UNCERTAIN',
    problem: expect.stringContaining('核对'),
  });
  // The one sheet is that of the job that was asked for. The interrupted one may have come out
  // already, so it isn't sent again.
  expect(sheetsOf(shop)).toHaveLength(1);
  expect((await again.ofJob('dispatch', created.id)).body.status).toBe('SUBMITTED_TO_OS');
});

test('a job that no computer takes ends as not sent after two minutes, and can be printed anew', async () => {
  const { person, profile, barcodes } = await personOf('HONGYUN');
  const { id, items } = await person.newJob(profile, barcodes.slice(0, 1));
  const waiting = { status: 'DISPATCH_REQUESTED', dispatch_status: 'WAITING_FOR_HOST' };
  expect((await person.ofJob('dispatch', id)).body).toMatchObject(waiting);
  expect((await person.job(id)).body).toMatchObject(waiting);
  // 121000 ms is just over the two minutes that findJob allows. Rows that aren't being asked for
  // hold null, which stays null here.
  changeStore(shop, 'UPDATE label_jobs SET asked_at = asked_at - 121000', otherShop);
  const { body: ended } = await person.job(id);
  expect(ended).toMatchObject({ status: 'FAILED_BEFORE_SUBMIT', problem: expect.stringContaining('没有打印') });
  expect(ended.dispatch_status).toBeUndefined();
  const reprint = { request_id: 'anew', items: [{ item_id: items[0]?.item_id, copies: 1 }] };
  expect((await person.ofJob('reprint', id, reprint)).body.status).toBe('RENDERED');
});
