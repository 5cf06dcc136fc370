/*
 * Finds the newest Android release and hands each caller a copy. A read uses the kept release if
 * it is fresh, otherwise joins the reading under way or starts one. A reading asks the app or the
 * server, races the answer against a time limit, and keeps it only once `readRelease` accepts it.
 * One abort signal ends the timer, the listener and the request together.
 */
import { type AndroidRelease, releasePaths } from '../../../contract/release';
import type { AndroidBridge } from '../../core/host/bridges';
import type { AndroidReleaseProbe, ReleaseMetadata } from '../services';
import { readRelease } from './record';

interface ProbeOptions {
  fetchImpl?: typeof fetch;
  /** For the whole read. */
  timeoutMs?: number;
  now?: () => number;
  nativeBridge?: () => AndroidBridge | undefined;
  /** Where the app's answers arrive. */
  eventTarget?: EventTarget;
}

const keptMs = 30_000;
const texts = {
  late: '版本检测超时，请检查网络后重试',
  incomplete: '版本服务器返回的信息不完整，请重试',
  unavailable: '版本服务器暂时不能使用，请稍后重试',
  failed: '版本检测没有成功，请检查网络后重试',
};

/** Asks the phone app for the newest release, or the server where the app can't tell. */
export function createProbe({
  fetchImpl = (...request) => fetch(...request),
  timeoutMs = 6000,
  now = Date.now,
  nativeBridge = () => window.VarnoAndroid,
  eventTarget = window,
}: ProbeOptions = {}): AndroidReleaseProbe {
  let reading: Promise<AndroidRelease> | null = null;
  // Replaced only by a complete release, so a failed reading leaves the earlier one in place.
  let known: { release: AndroidRelease; at: number } | null = null;
  let requests = 0;

  return {
    async read({ manual = false } = {}) {
      if (!reading && !manual && known && isFresh(known.at)) return copyOf(known.release);
      // Cleared on failure too; otherwise one failed reading would be handed to every later
      // caller.
      reading ??= readAnew().finally(() => {
        reading = null;
      });
      return copyOf(await reading);
    },
  };

  /** A clock that was set back says nothing about the age. */
  function isFresh(at: number): boolean {
    const age = now() - at;
    return age >= 0 && age < keptMs;
  }

  async function readAnew(): Promise<AndroidRelease> {
    const ending = new AbortController();
    const late = new Promise<never>((_, reject) => {
      const timer = setTimeout(() => reject(new Error(texts.late)), timeoutMs);
      ending.signal.addEventListener('abort', () => clearTimeout(timer));
    });
    try {
      const bridge = nativeBridge();
      const source = bridge?.requestLatestRelease ? askApp(bridge, ending.signal) : askServer(ending.signal);
      const release = readRelease(await Promise.race([source, late]));
      if (!release) throw new Error(texts.incomplete);
      // The age counts from the arrival of the answer, not from the question.
      known = { release, at: now() };
      return release;
    } catch (error) {
      const message = error instanceof Error ? error.message : '';
      // “版本” marks a message fit for the user, and all of `texts` contain it. Something like
      // ECONNRESET is replaced and kept as the cause.
      throw message.includes('版本') ? error : new Error(texts.failed, { cause: error });
    } finally {
      ending.abort();
    }
  }

  function askApp(bridge: AndroidBridge, signal: AbortSignal): Promise<unknown> {
    requests += 1;
    // The counter keeps ids apart when two questions fall in the same millisecond.
    const requestId = `release-${now()}-${requests}`;
    return new Promise((resolve, reject) => {
      const hear = (event: Event): void => {
        // Events without usable detail become an empty object, whose missing id never matches.
        const detail: ReleaseMetadata = (event instanceof CustomEvent && event.detail) || {};
        if (detail.request_id !== requestId) return;
        if (detail.error) reject(new Error(String(detail.error)));
        else resolve(detail.release);
      };
      // Listening starts before the question, so an answer given at once is still heard.
      eventTarget.addEventListener('varno-release-metadata', hear, { signal });
      bridge.requestLatestRelease?.(requestId);
    });
  }

  async function askServer(signal: AbortSignal): Promise<unknown> {
    const response = await fetchImpl(`${releasePaths.androidRelease}?now=${now()}`, {
      cache: 'no-store',
      credentials: 'same-origin',
      headers: { accept: 'application/json' },
      priority: 'high',
      signal,
    });
    if (!response.ok) throw new Error(texts.unavailable);
    return response.json();
  }
}

/** Callers may change what they get. */
const copyOf = (release: AndroidRelease): AndroidRelease => structuredClone(release);
