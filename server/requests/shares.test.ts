/*
 * Drives the shares of a few devices without a server. Answers are bare responses that nobody
 * reads, and questions are promises that the test settles by hand, so it decides when room is
 * given back.
 */
import { IncomingMessage, ServerResponse } from 'node:http';
import { Socket } from 'node:net';
import { setImmediate as round } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { shareOf } from './shares';

const megabyte = 1024 * 1024;
const answer = (): ServerResponse => new ServerResponse(new IncomingMessage(new Socket()));
const share = (device: string) => shareOf({ account: 'lin', device });

test('whoever doesn’t read his answers gets no others, and his colleagues do', async () => {
  const answers: ServerResponse[] = [];
  const begun: string[] = [];
  const enter = (device: string): void => {
    const own = answer();
    // One answer of 9 MB leaves the phone below its 16 MB, so a second may begin; with 18 MB held,
    // the third waits. The till has a share of its own.
    share(device).enter(0, own, () => {
      begun.push(device);
      answers.push(own);
      share(device).hold(9 * megabyte, own);
    });
  };
  for (const device of ['phone', 'phone', 'phone', 'till']) enter(device);
  expect(begun).toEqual(['phone', 'phone', 'till']);
  // Closing the first answer brings the phone back to about 9 MB, which lets its third request
  // begin.
  answers[0]?.emit('close');
  await round();
  expect(begun).toEqual(['phone', 'phone', 'till', 'phone']);
});

test('of a hundred questions at once a few are asked, and the next when one is answered', async () => {
  const asked: (() => void)[] = [];
  const questions = Array.from({ length: 100 }, () =>
    share('tablet').ask(() => new Promise<void>((resolve) => asked.push(resolve))),
  );
  await round();
  const atOnce = asked.length;
  expect(atOnce).toBeLessThan(10);
  // A place is given back in a `setImmediate` after the answer, so the next question is there only
  // after one more round.
  for (const [count, question] of questions.entries()) {
    asked[count]?.();
    await question;
    await round();
  }
  expect(asked).toHaveLength(100);
});
