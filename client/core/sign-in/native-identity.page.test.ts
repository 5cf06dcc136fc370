/*
 * Tests the channel to the native shell against a port that merely records what is sent. Opening
 * the channel posts a "hello" at once, so sent[0] is that handshake, and a test has to answer it
 * before a call goes out. Timers are fake, which lets the reply timeout pass without waiting.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { HostPort } from '../host/bridges';
import { type NativeIdentityChannel, type NativeIdentityReply, openIdentityChannel } from './native-identity';

interface Sent {
  id: string;
  epoch: unknown;
  operation: string;
  payload: object;
}

let sent: Sent[];
let port: HostPort;
let channel: NativeIdentityChannel;
/**
 * Unless a test says otherwise the shell agrees and speaks for epoch 1. The answer goes through
 * the handler that openIdentityChannel put on the port.
 */
const reply = (request: Sent | undefined, answer: Partial<NativeIdentityReply>): void =>
  port.onmessage?.({ data: JSON.stringify({ id: request?.id, ok: true, epoch: 1, ...answer }) });

beforeEach(() => {
  vi.useFakeTimers();
  sent = [];
  port = { onmessage: null, postMessage: (text) => sent.push(JSON.parse(text)) };
  channel = openIdentityChannel(port);
});
afterEach(() => vi.useRealTimers());

async function call(): Promise<{ request: Sent | undefined; answer: Promise<unknown> }> {
  const answer = channel.call('identity.restore', { a: 1 });
  // A test may look at the answer only after it has failed; this keeps that from being an
  // unhandled rejection.
  answer.catch(() => {});
  // Lets waiting promises run, so that a call gets past a finished handshake and is posted.
  await vi.advanceTimersByTimeAsync(0);
  // The answer is wrapped in an object because an async function would wait for a bare promise.
  // While the handshake is open, the last request sent is still the handshake.
  return { request: sent.at(-1), answer };
}

test('a call waits for the first handshake and carries its epoch', async () => {
  const { answer } = await call();
  expect(sent.map(({ operation }) => operation)).toEqual(['hello']);
  reply(sent[0], { epoch: 7 });
  await vi.advanceTimersByTimeAsync(0);
  expect(sent[1]).toMatchObject({ epoch: 7, operation: 'identity.restore', payload: { a: 1 } });
  // Neither broken text nor an unknown id may settle the waiting call; the reply with its own id
  // does.
  port.onmessage?.({ data: 'no JSON' });
  reply({ ...sent[1], id: 'unknown' } as Sent, { result: 'wrong' });
  reply(sent[1], { epoch: 7, result: { account: '1234567890' } });
  await expect(answer).resolves.toEqual({ account: '1234567890' });
});

test('an answer from before the person changed counts for nothing', async () => {
  reply(sent[0], {});
  const first = await call();
  const second = await call();
  const handshake = channel.invalidate();
  await expect(first.answer).rejects.toMatchObject({ name: 'AbortError' });
  await expect(second.answer).rejects.toThrow('人员或页面已变化，已提交的记录仍保留');
  // The request was taken off the list when it was rejected, so its late reply finds nothing to
  // settle.
  reply(first.request, { result: 'late' });
  expect(sent.at(-1)?.operation).toBe('invalidate');
  reply(sent.at(-1), { epoch: 2 });
  await handshake;

  const third = await call();
  // This request is of the current generation, but the shell has moved on to epoch 2; the older
  // epoch alone is enough to refuse the reply.
  reply(third.request, { epoch: 1, result: 'of the earlier epoch' });
  await expect(third.answer).rejects.toMatchObject({ name: 'AbortError' });
});

test('a refusal has the words of the shell, silence those of doubt', async () => {
  reply(sent[0], {});
  const refused = await call();
  reply(refused.request, { ok: false, error: '账号已停用', status: 403 });
  await expect(refused.answer).rejects.toMatchObject({ message: '账号已停用', status: 403 });
  const silent = await call();
  // Exactly the channel's reply timeout.
  await vi.advanceTimersByTimeAsync(35_000);
  await expect(silent.answer).rejects.toThrow('原生回复未确定；原已提交记录仍保留，请核对后继续');
});

test('after a failed handshake calls fail until the next one', async () => {
  reply(sent[0], { ok: false, error: '客户端正在更新' });
  // Calls wait for the latest handshake, so its refusal reaches them until invalidate puts a new
  // one in its place.
  await expect((await call()).answer).rejects.toThrow('客户端正在更新');
  const handshake = channel.invalidate();
  reply(sent.at(-1), { epoch: 2 });
  await handshake;
  const next = await call();
  reply(next.request, { epoch: 2, result: 'yes' });
  await expect(next.answer).resolves.toBe('yes');
});
