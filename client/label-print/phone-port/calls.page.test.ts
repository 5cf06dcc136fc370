/*
 * Checks how a call to the phone's app is settled: by a reply that names its id, by running out of
 * time, by leaving the page, or by a port that is absent or throws. Posted messages are read back
 * from phoneCalls, and replyFromPhone plays the phone's answers. The page state is set up anew
 * before each test, because scope and generation decide what is sent and which answers count.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { beginPhone, phoneCalls, phoneScope, replyFromPhone } from '../phone-under-test';
import { forgetEverything, page } from '../workbench-state/page';
import { beginLabels } from '../workbench-under-test';
import { immediateCall, isPhoneCalled, leavePhonePort, UnansweredCall } from './calls';

beforeEach(() => {
  beginLabels();
  beginPhone();
  page.scope = phoneScope();
});

afterEach(() => {
  vi.useRealTimers();
});

/** Waits in the table of calls until the test answers it. */
const ask = (id: string, parameters = {}) => immediateCall('print_status', { job_id: 'job-1', ...parameters }, id);
/**
 * The changes are spread last, so a test can turn the reply into a refusal.
 */
const reply = (id: string, changes = {}) => ({ id, ok: true, data: { status: 'SUBMITTED_TO_OS' }, ...changes });

test('each reply answers the call that it names, as text or as a record', async () => {
  const [first, second] = [ask('a'), ask('b')];
  // The second call is answered first, so matching replies by their order would fail here.
  window.VarnoPrinters?.onmessage?.({ data: reply('b') });
  expect(await second).toEqual({ status: 'SUBMITTED_TO_OS' });
  replyFromPhone(reply('a', { ok: false, error: '缺纸' }));
  await expect(first).rejects.toThrow('缺纸');
});

// None of these yields an id; the lookup then uses the text "undefined", which no call bears.
test.each(['no text at all', '[]', 'null', '{"ok":true}'])('%s answers nobody', async (message) => {
  const call = ask('a');
  replyFromPhone(message);
  replyFromPhone(reply('a'));
  await expect(call).resolves.toBeTruthy();
});

test('an answer that comes too late changes nothing any more', async () => {
  vi.useFakeTimers();
  const call = immediateCall('status', {}, 'a', 2000);
  // The expectation is attached before the clock moves, or the rejection would have no handler
  // when the timer fires.
  const outcome = expect(call).rejects.toBeInstanceOf(UnansweredCall);
  vi.advanceTimersByTime(2000);
  await outcome;
  replyFromPhone(reply('a'));
  expect(isPhoneCalled()).toBe(false);
});

test('what was asked for another account is refused, whatever the answer', async () => {
  const call = ask('a');
  // The call remembers the page generation it was asked in, so even a reply with ok: true is
  // refused afterwards.
  forgetEverything();
  replyFromPhone(reply('a'));
  await expect(call).rejects.toThrow('用户或商品数据库已改变');
});

test('the database of the page goes with each call, unless the caller names another', () => {
  void ask('a');
  void ask('b', { resource_id: '9' });
  expect(phoneCalls.map(({ resource_id }) => resource_id)).toEqual(['7', '9']);
});

test('who leaves ends every wait and tells the phone, which is asked nothing before its scope is known', async () => {
  const calls = Promise.allSettled([ask('a'), ask('b')]);
  leavePhonePort();
  expect((await calls).map(({ status }) => status)).toEqual(['rejected', 'rejected']);
  expect(phoneCalls.at(-1)).toMatchObject({ action: 'label_leave', resource_id: '7' });
  // Without a scope no label_leave is posted, so call c remains the last message, though its wait
  // is ended all the same.
  page.scope = null;
  const last = ask('c');
  leavePhonePort();
  await expect(last).rejects.toThrow('已离开打印页面');
  expect(phoneCalls.at(-1)?.id).toBe('c');
});

test('without the phone, or with a phone that takes nothing, the call fails at once', async () => {
  vi.stubGlobal('VarnoPrinters', {
    postMessage() {
      throw new Error('closed');
    },
  });
  await expect(ask('a')).rejects.toThrow('closed');
  vi.stubGlobal('VarnoPrinters', undefined);
  await expect(ask('a')).rejects.toThrow('不能直接连接');
  expect(isPhoneCalled()).toBe(false);
});
