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
  await Promise.all(
    asked.map(([sender, name]) => new Promise<void>((done) => inTurn(sender, () => done(void begun.push(name))))),
  );
  expect(begun).toEqual(['phone 1', 'till 1', 'tablet', 'till 2', 'phone 2', 'phone 3']);
});

test('in a round of the event loop only one has its turn', async () => {
  let rounds = 0;
  const count = (): void => {
    rounds += 1;
    setImmediate(count).unref();
  };
  count();
  const at = await Promise.all(
    ['a', 'b', 'c'].map(
      (account) => new Promise<number>((done) => inTurn({ account, device: '' }, () => done(rounds))),
    ),
  );
  expect(new Set(at).size).toBe(3);
});
