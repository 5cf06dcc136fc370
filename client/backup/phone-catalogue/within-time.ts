interface TimeLimit {
  signal?: AbortSignal | null;
  milliseconds: number;
  /** What the work fails with when its time is up. */
  late: () => Error;
}

/** Ends the work when its time is up or its caller gives up, also where it doesn't listen to its signal. */
export async function withinTime<T>(
  { signal, milliseconds, late }: TimeLimit,
  work: (signal: AbortSignal) => Promise<T>,
): Promise<T> {
  const own = new AbortController();
  const limited = signal ? AbortSignal.any([signal, own.signal]) : own.signal;
  limited.throwIfAborted();
  const timer = setTimeout(() => own.abort(late()), milliseconds);
  const ended = new Promise<never>((_, reject) => {
    limited.addEventListener('abort', () => reject(limited.reason), { once: true });
  });
  try {
    return await Promise.race([work(limited), ended]);
  } finally {
    clearTimeout(timer);
    own.abort();
  }
}

/** A step of a catalogue read; one that takes too long counts as a failed connection. */
export function requestAndroidCatalogStep<T>(
  signal: AbortSignal,
  milliseconds: number,
  step: (signal: AbortSignal) => Promise<T>,
): Promise<T> {
  const late = (): Error => new DOMException('signal timed out', 'TimeoutError');
  return withinTime({ signal, milliseconds, late }, step);
}
