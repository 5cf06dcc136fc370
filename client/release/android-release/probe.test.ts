/*
 * Checks how a probe shares, keeps and gives up its readings, and what `readRelease` accepts. The
 * app is played by a mock that records request ids and by events sent on a private target; the
 * server is a mocked fetch. Two kinds of time are at work: fake timers drive the timeout, while
 * the age of a kept answer follows `now`, which the tests move by hand.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { createProbe } from './probe';
import { readRelease } from './record';

/**
 * Complete, so each test can spoil one field. The mixed-case hash has 64 hex digits and must pass;
 * the foreign download address must not come through.
 */
const release = {
  platform: 'android',
  version_name: '1.4.12',
  version_code: 1412,
  size: 5,
  sha256: 'Ab'.repeat(32),
  released_at: '2026-09-07T12:00:00Z',
  download_url: 'https://elsewhere.example/app.apk',
  release_notes: ['离线收银'],
  release_history: [{ version_name: '1.4.11', release_notes: ['扫码更快'] }],
};

let now = 0;
beforeEach(() => {
  vi.useFakeTimers();
  now = 1_000_000;
});
afterEach(() => {
  vi.useRealTimers();
});

/** A probe in the phone app, whose answers the test gives. */
function inApp() {
  // A target of its own for each probe, so that answers can't reach the probe of another test.
  const target = new EventTarget();
  const requestLatestRelease = vi.fn<(requestId: string) => void>();
  const probe = createProbe({ now: () => now, nativeBridge: () => ({ requestLatestRelease }), eventTarget: target });
  // The default id is looked up at each call, so an answer belongs to the latest question unless a
  // test names another. A question must therefore have been asked first.
  const answer = (detail: object, request_id = requestLatestRelease.mock.lastCall?.[0]): void => {
    target.dispatchEvent(new CustomEvent('varno-release-metadata', { detail: { request_id, ...detail } }));
  };
  return { probe, requestLatestRelease, answer };
}

describe('in the phone app', () => {
  test('readers at the same time share one question, and each may change its answer', async () => {
    const { probe, requestLatestRelease, answer } = inApp();
    // Both reads begin before any answer. Even the manual one joins the question under way.
    const reads = [probe.read(), probe.read({ manual: true })];
    // Were this foreign answer taken, version 9.9.9 would win and the comparison below would fail.
    answer({ release: { ...release, version_name: '9.9.9' } }, 'of another read');
    answer({ release });
    const [first, second] = await Promise.all(reads);
    expect(requestLatestRelease).toHaveBeenCalledOnce();
    expect(first).toEqual({ ...release, download_url: '/api/mobile-app/android' });
    // The change goes deep into one result; neither the other reader's copy nor the kept release
    // may show it.
    first?.release_history[0]?.release_notes.push('…');
    expect(second?.release_history[0]?.release_notes).toEqual(['扫码更快']);
    expect((await probe.read()).release_history[0]?.release_notes).toEqual(['扫码更快']);
  });

  // The last column counts both reads. An age of 29,999 is still under 30,000, while 30,000 is
  // not; an age of -1 is refused too, and a manual read skips the kept answer at any age.
  test.each([
    ['less than half a minute later', 29_999, false, 1],
    ['half a minute later', 30_000, false, 2],
    ['after the clock was set back', -1, false, 2],
    ['when the user asks', 1, true, 2],
  ])('%s the known answer counts, or the app is asked anew', async (_, later, manual, questions) => {
    const { probe, requestLatestRelease, answer } = inApp();
    const first = probe.read();
    answer({ release });
    await first;
    now += later;
    const second = probe.read({ manual });
    // Where the kept answer was used, nobody is listening any more and this event does nothing.
    answer({ release });
    await second;
    expect(requestLatestRelease).toHaveBeenCalledTimes(questions);
  });

  test('an app that stays silent is given up, and asked again the next time', async () => {
    const { probe, answer } = inApp();
    // The expectation is attached before time moves on, so the rejection is already handled when
    // it comes.
    const silent = expect(probe.read()).rejects.toThrow('版本检测超时，请检查网络后重试');
    await vi.advanceTimersByTimeAsync(6000);
    await silent;
    const next = probe.read();
    answer({ release });
    expect((await next).version_name).toBe('1.4.12');
  });

  // A message containing “版本” reaches the user as it is; another is replaced by a general one. An
  // answer without a release, or with a size of 0, counts as incomplete.
  test.each([
    [{ error: '版本服务器正在维护' }, '版本服务器正在维护'],
    [{ error: 'ECONNRESET' }, '版本检测没有成功，请检查网络后重试'],
    [{}, '版本服务器返回的信息不完整，请重试'],
    [{ release: { ...release, size: 0 } }, '版本服务器返回的信息不完整，请重试'],
  ])('%j is told as “%s”', async (detail, message) => {
    const { probe, answer } = inApp();
    const read = expect(probe.read()).rejects.toThrow(message);
    answer(detail);
    await read;
  });
});

test('without an app that answers, the server is asked, and no longer than the read lasts', async () => {
  const asked: Request[] = [];
  const fetchImpl = vi.fn(async (address: unknown, options?: RequestInit) => {
    // A `Request` needs a full address here, hence the host. Its signal follows the one passed in,
    // which lets the test see the abort later.
    asked.push(new Request(`http://localhost${address}`, { signal: options?.signal ?? null }));
    return Response.json(release);
  });
  const probe = createProbe({
    fetchImpl,
    now: () => now,
    nativeBridge: () => undefined,
    eventTarget: new EventTarget(),
  });
  expect((await probe.read()).version_code).toBe(1412);
  expect(asked[0]?.url).toBe('http://localhost/api/mobile-app/release?now=1000000');
  // The signal is aborted after a successful read as well, not only after a timeout.
  expect(asked[0]?.signal.aborted).toBe(true);
  fetchImpl.mockResolvedValueOnce(new Response('', { status: 503 }));
  // It has to be manual: the clock hasn't moved, so a plain read would return the release already
  // kept.
  await expect(probe.read({ manual: true })).rejects.toThrow('版本服务器暂时不能使用');
});

describe('what is said of a release', () => {
  // Each flaw alone is enough: two version parts instead of three, a count below 1, a fraction, a
  // hash one digit short.
  test.each([
    { platform: 'windows' },
    { version_name: '1.4' },
    { version_code: 0 },
    { size: 1.5 },
    { sha256: 'a'.repeat(63) },
  ])('counts for nothing with %j', (flaw) => {
    expect(readRelease({ ...release, ...flaw })).toBeNull();
  });

  test('keeps the first notes that say something, and the known earlier releases', () => {
    // The blank notes and the number fall out, leaving 26, of which 20 stay. The long note keeps
    // 1000 full characters because its spaces are trimmed before it is cut.
    const notes = ['', ' ', 7, ` ${'长'.repeat(1500)} `, ...Array.from({ length: 25 }, (_, index) => `${index}`)];
    // The two-part version and the null are dropped before counting, so 50 of the 60 good entries
    // remain, starting with 1.0.0. Missing notes become an empty list.
    const history = [
      { version_name: '1.4' },
      null,
      ...Array.from({ length: 60 }, (_, at) => ({ version_name: `1.0.${at}` })),
    ];
    const read = readRelease({ ...release, release_notes: notes, release_history: history });
    expect(read?.release_notes).toHaveLength(20);
    expect(read?.release_notes.slice(0, 2)).toEqual(['长'.repeat(1000), '0']);
    expect(read?.release_history).toHaveLength(50);
    expect(read?.release_history[0]).toEqual({ version_name: '1.0.0', release_notes: [] });
  });
});
