import type { Clock } from './records';

const withinMs = 2000;

/** Answers yes to the third tap within two seconds. */
export function createTripleTap(clock: Clock = () => performance.now()): () => boolean {
  let taps: number[] = [];
  return () => {
    const now = clock();
    taps = [...taps.filter((tap) => now - tap <= withinMs), now];
    if (taps.length < 3) return false;
    taps = [];
    return true;
  };
}
