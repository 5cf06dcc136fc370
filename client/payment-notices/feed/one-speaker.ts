/** Several windows hear of a payment; one of them speaks. */

/** A window whose line was cut hears of the payment long after the others. */
const saidForMs = 10 * 60_000;
/** As long as another window usually takes to hear of the same payment. */
const triedForMs = 10_000;
/** Browsers let only those windows speak that somebody has touched: the others let them go first. */
const untouchedWaitMs = 300;
/** Without locks each window asks once a second, so the one that was touched may hear later. */
const untouchedWaitWithoutLocksMs = 1300;
const objectionMs = 100;

const pause = (ms: number): Promise<void> => new Promise((resolve) => setTimeout(resolve, ms));

interface Claim {
  readonly payment: string;
  /** Of windows that claim it at the same moment, the one with the lowest speaks. */
  readonly rank: number;
  /** How long the others keep silent about it. */
  readonly forMs: number;
}

let channel: BroadcastChannel | null = null;
/** The lowest rank with which other windows have claimed each payment. */
const others = new Map<string, number>();

const isTouched = (): boolean => navigator.userActivation?.hasBeenActive === true;

function claim(payment: string, rank: number): void {
  const forMs = isTouched() ? saidForMs : triedForMs;
  channel?.postMessage({ payment, rank, forMs } satisfies Claim);
}

/** From the start, so that claims are heard which come before this window's own. */
export function listenForClaims(): void {
  if (channel) return;
  channel = new BroadcastChannel('varno-payment-said');
  channel.addEventListener('message', ({ data: { payment, rank, forMs } }: MessageEvent<Claim>) => {
    others.set(payment, Math.min(rank, others.get(payment) ?? rank));
    setTimeout(() => others.delete(payment), forMs);
  });
}

export async function sayOnce(payment: string, say: () => void): Promise<void> {
  const { locks } = navigator;
  if (!isTouched()) await pause(locks ? untouchedWaitMs : untouchedWaitWithoutLocksMs);
  // Pages without encryption have no locks.
  if (!locks) return sayUnlessClaimed(payment, say);
  await locks.request(`varno-payment-said:${payment}`, { ifAvailable: true }, async (lock) => {
    if (!lock || others.has(payment)) return;
    claim(payment, 0);
    say();
    await pause(triedForMs);
  });
}

async function sayUnlessClaimed(payment: string, say: () => void): Promise<void> {
  if (others.has(payment)) return;
  const rank = Math.random();
  claim(payment, rank);
  await pause(objectionMs);
  if (rank < (others.get(payment) ?? 1)) say();
}
