import type { Chance } from '../client/core/chance-under-test';
import type { RequestFailure } from '../server/test-controls';

/**
 * What may go wrong while somebody works, drawn at random. Who suffers it, and what he was doing, is for others to say:
 * `faults-at-work.ts` lets it happen.
 */

export type Fault =
  | { kind: 'nothing' }
  /** To the request that carries what the user does, or to its answer. */
  | { kind: 'request'; failure: RequestFailure; times: number }
  /** The store's computer goes out like a light, and is started again. */
  | { kind: 'power cut'; afterMs: number }
  | { kind: 'page reloaded'; afterMs: number }
  /** On the user's own device. */
  | { kind: 'no line'; afterMs: number; forMs: number }
  | { kind: 'second press' }
  /** Another person changes the same thing at the same moment. */
  | { kind: 'somebody else' }
  /** On a phone that keeps what its user does. */
  | { kind: 'phone full'; forMs: number }
  /** In the middle of a save its battery is empty. */
  | { kind: 'phone off'; afterMs: number }
  /** By the server, or by whoever uses the phone next. */
  | { kind: 'signed out'; username?: string }
  /** He looks into another shop of his, and comes back. */
  | { kind: 'another shop' }
  /** He goes on working, with the phone's copy of the shop. */
  | { kind: 'long without a line' }
  /** At a till: the page is closed for good, and opened anew. */
  | { kind: 'window closed'; afterMs: number }
  | { kind: 'device full' }
  | { kind: 'authorization renewed'; afterMs: number }
  /** Both show the same order, and both are paid. */
  | { kind: 'two windows' }
  /** Perhaps for as long as the device is on: in turn, how long it has no line and how long it has one. */
  | { kind: 'line comes and goes'; sinceStart: boolean; turnsMs: number[] }
  /** Ahead or back, for one sale; then somebody puts it right. */
  | { kind: 'clock jumps'; minutes: number };

interface Draw {
  /** How often, compared with the others. */
  weight: number;
  onPhone?: true;
  atTill?: true;
  fault(chance: Chance): Fault;
}

const request = (failure: RequestFailure, times = 1): Fault => ({ kind: 'request', failure, times });
/** The first time the browser mostly sends the request again by itself; of the second its user hears. */
const brokenLine = (chance: Chance, hits?: 'answer'): Fault => request({ kind: 'abort', hits }, chance.whole(1, 2));
const anyError = (chance: Chance): number => chance.oneOf([500, 502, 503, 504]);
const soon = (chance: Chance): number => chance.whole(0, 400);

const draws = {
  nothing: { weight: 20, fault: () => ({ kind: 'nothing' }) },
  'request lost': { weight: 10, fault: (chance) => brokenLine(chance) },
  'answer lost': { weight: 12, fault: (chance) => brokenLine(chance, 'answer') },
  'answer late': {
    weight: 12,
    fault: (chance) => request({ kind: 'delay', hits: 'answer', ms: chance.whole(500, 12_000) }),
  },
  'no answer': { weight: 4, fault: () => request({ kind: 'silent' }) },
  'server error': { weight: 8, fault: (chance) => request({ kind: 'status', status: anyError(chance) }) },
  'error after the work': {
    weight: 6,
    fault: (chance) => request({ kind: 'status', status: anyError(chance), hits: 'answer' }),
  },
  'power cut': { weight: 5, fault: (chance) => ({ kind: 'power cut', afterMs: soon(chance) }) },
  'page reloaded': { weight: 6, fault: (chance) => ({ kind: 'page reloaded', afterMs: soon(chance) }) },
  'no line': {
    weight: 6,
    fault: (chance) => ({ kind: 'no line', afterMs: soon(chance), forMs: chance.whole(500, 6000) }),
  },
  'second press': { weight: 6, fault: () => ({ kind: 'second press' }) },
  'somebody else': { weight: 8, fault: () => ({ kind: 'somebody else' }) },
  'half saved': { weight: 5, fault: (chance) => request({ kind: 'half-saved' }, chance.whole(1, 3)) },
  'phone full': { weight: 5, onPhone: true, fault: (chance) => ({ kind: 'phone full', forMs: chance.whole(0, 2000) }) },
  'phone off': { weight: 4, onPhone: true, fault: (chance) => ({ kind: 'phone off', afterMs: chance.whole(0, 5000) }) },
  'signed out': { weight: 4, onPhone: true, fault: () => ({ kind: 'signed out' }) },
  'another account': { weight: 3, onPhone: true, fault: () => ({ kind: 'signed out', username: 'HONGYUN' }) },
  'another shop': { weight: 3, onPhone: true, fault: () => ({ kind: 'another shop' }) },
  // Begins before a save and outlasts it: he who leaves draws it himself.
  'long without a line': { weight: 0, onPhone: true, fault: () => ({ kind: 'long without a line' }) },
  'window closed': { weight: 6, atTill: true, fault: (chance) => ({ kind: 'window closed', afterMs: soon(chance) }) },
  'device full': { weight: 5, atTill: true, fault: () => ({ kind: 'device full' }) },
  'authorization renewed': {
    weight: 8,
    atTill: true,
    fault: (chance) => ({ kind: 'authorization renewed', afterMs: soon(chance) }),
  },
  'two windows': { weight: 5, atTill: true, fault: () => ({ kind: 'two windows' }) },
  'line comes and goes': {
    weight: 6,
    atTill: true,
    fault: (chance) => ({
      kind: 'line comes and goes',
      sinceStart: chance.happens(2),
      turnsMs: Array.from({ length: 2 * chance.whole(1, 4) }, () => chance.whole(50, chance.oneOf([700, 5000]))),
    }),
  },
  'clock jumps': {
    weight: 4,
    atTill: true,
    fault: (chance) => ({ kind: 'clock jumps', minutes: chance.oneOf([-90, -4, -2, 120]) }),
  },
} satisfies Record<string, Draw>;

export type FaultName = keyof typeof draws;
const isForTills = (name: FaultName): boolean => 'atTill' in draws[name];
/** Of saves. */
export const faultNames = (Object.keys(draws) as FaultName[]).filter((name) => !isForTills(name));
/** Of sales, which are kept before they are sent. */
export const tillFaultNames: readonly FaultName[] = [
  ...(['nothing', 'request lost', 'answer lost', 'answer late', 'no answer', 'server error'] as const),
  ...(['error after the work', 'power cut', 'page reloaded', 'no line', 'second press'] as const),
  ...(Object.keys(draws) as FaultName[]).filter(isForTills),
];
/** Of labels that are filmed, and kept on the device until the shop has them. */
export const trayFaultNames: readonly FaultName[] = [
  ...(['nothing', 'request lost', 'answer lost', 'answer late', 'no answer', 'server error'] as const),
  ...(['error after the work', 'power cut', 'page reloaded', 'no line', 'another shop'] as const),
  ...(['window closed', 'device full', 'two windows'] as const),
];
export const isForPhones = (name: FaultName): boolean => 'onPhone' in draws[name];

export interface DrawnFault {
  name: FaultName;
  fault: Fault;
}

export function drawFault(chance: Chance, names: readonly FaultName[] = faultNames): DrawnFault {
  const name = chance.oneOf(names.flatMap((possible) => Array<FaultName>(draws[possible].weight).fill(possible)));
  return { name, fault: draws[name].fault(chance) };
}

/** `SEED=…` repeats a run's draws. */
export function seedOfRun(): number {
  const seed = Number(process.env.SEED) || Math.floor(Math.random() * 1_000_000);
  console.log(`SEED=${seed} draws the same again.`);
  return seed;
}
