/** Several windows hear of a payment at about the same time; one of them speaks. */

/** As long as another window may take to hear of the same payment. */
const saidForMs = 10_000;
/** Browsers let only those windows speak that somebody has touched: the others let them go first. */
const untouchedWaitMs = 300;
/** Without locks each window asks once a second, so the one that was touched may hear later. */
const untouchedWaitWithoutLocksMs = 1300;
const objectionMs = 100;

const pause = (ms: number): Promise<void> => new Promise((resolve) => setTimeout(resolve, ms));

export async function sayOnce(payment: string, say: () => void): Promise<void> {
  const { locks, userActivation } = navigator;
  if (!userActivation?.hasBeenActive) await pause(locks ? untouchedWaitMs : untouchedWaitWithoutLocksMs);
  // Pages without encryption have no locks.
  if (!locks) return sayUnlessClaimed(payment, say);
  await locks.request(`varno-payment-said:${payment}`, { ifAvailable: true }, async (lock) => {
    if (!lock) return;
    say();
    await pause(saidForMs);
  });
}

interface Claim {
  readonly payment: string;
  /** Of windows that claim it at the same moment, the one with the lowest speaks. */
  readonly rank: number;
}

let channel: BroadcastChannel | null = null;
const others = new Map<string, number>();

/** From the start, so that claims are heard which come before this window's own. */
export function listenForClaims(): void {
  if (navigator.locks || channel) return;
  channel = new BroadcastChannel('varno-payment-said');
  channel.addEventListener('message', ({ data: { payment, rank } }: MessageEvent<Claim>) => {
    others.set(payment, Math.min(rank, others.get(payment) ?? rank));
    setTimeout(() => others.delete(payment), saidForMs);
  });
}

async function sayUnlessClaimed(payment: string, say: () => void): Promise<void> {
  if (others.has(payment)) return;
  const rank = Math.random();
  channel?.postMessage({ payment, rank } satisfies Claim);
  await pause(objectionMs);
  if (rank < (others.get(payment) ?? 1)) say();
}
