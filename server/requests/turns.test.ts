/*
 * Watches the order and the pace in which `inTurn` calls back. Names are noted as their turns
 * come, rounds of the event loop are counted beside them, and real connections show whether a busy
 * queue keeps newcomers out.
 */
import { connect, createServer, type Socket } from 'node:net';
import { expect, test } from 'vitest';
import { inTurn, type Sender } from './turns';

test('accounts have their turn one after the other, and so have the devices of each', async () => {
  const begun: string[] = [];
  const till: Sender = { account: 'lin', device: 'till' };
  const asked: [Sender, string][] = [
    ...['1', '2', '3'].map((name): [Sender, string] => [{ account: 'carlos', device: 'phone' }, `phone ${name}`]),
    [{ account: 'carlos', device: 'tablet' }, 'tablet'],
    [till, 'till 1'],
    [till, 'till 2'],
  ];
  // The accounts alternate while both have something waiting, and within carlos's turns the tablet
  // comes before the phone's second. Once lin has no more, the phone's last two follow each other.
  await Promise.all(
    asked.map(([sender, name]) => new Promise<void>((done) => inTurn(sender, () => done(void begun.push(name))))),
  );
  expect(begun).toEqual(['phone 1', 'till 1', 'tablet', 'till 2', 'phone 2', 'phone 3']);
});

test('in a round of the event loop only one has its turn', async () => {
  let rounds = 0;
  const count = (): void => {
    rounds += 1;
    // Counts one for each round; unreferenced, it doesn't keep the process alive after the test.
    setImmediate(count).unref();
  };
  count();
  const at = await Promise.all(
    ['a', 'b', 'c'].map(
      (account) => new Promise<number>((done) => inTurn({ account, device: '' }, () => done(rounds))),
    ),
  );
  // Two turns in the same round would note the same number, and the set would be smaller than
  // three.
  expect(new Set(at).size).toBe(3);
});

test('those who come together needn’t wait a turn each until they are let in', async () => {
  const crowd = 30;
  const clients: Socket[] = [];
  let came = 0;
  let turns = 0;
  const server = createServer(() => {
    came += 1;
  });
  await new Promise<void>((listening) => server.listen(0, '127.0.0.1', listening));
  const address = server.address();
  const port = typeof address === 'object' && address ? address.port : 0;
  for (let client = 0; client < crowd; client += 1) clients.push(connect(port, '127.0.0.1'));
  // Each pass takes one turn. Were only one client let in per turn, thirty would need about thirty
  // turns; fewer than fifteen are allowed.
  while (came < crowd) {
    await new Promise<void>((begin) => inTurn({ account: 'busy', device: '' }, begin));
    turns += 1;
  }
  expect(turns).toBeLessThan(crowd / 2);
  for (const client of clients) client.destroy();
  server.close();
});
