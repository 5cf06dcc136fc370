import { Chance } from '../client/core/chance-under-test';

/** Of all that a page asks a shop for, itself and its program too, some answers get lost on their way. */

const fates = ['never came', 'fell silent in the middle', 'broke off in the middle', 'lost its connection'] as const;
export type Fate = (typeof fates)[number];

export interface LostAnswer {
  path: string;
  fate: Fate;
}

/** One of so many; the same ones again with the same seed. */
export interface Losses {
  seed: number;
  oneIn: number;
}

export const lossesPath = '/__losses';

/** From now on, for a shop that was launched to do so; null loses none. Answers what was lost until now. */
export async function loseAnswers(shopUrl: string, losses: Losses | null): Promise<LostAnswer[]> {
  const query = losses ? `?seed=${losses.seed}&oneIn=${losses.oneIn}` : '';
  const reply = await fetch(shopUrl + lossesPath + query);
  return reply.json();
}

const sumOf = (text: string): number => [...text].reduce((sum, sign) => (sum * 31 + sign.charCodeAt(0)) >>> 0, 7);

/** Each address has draws of its own, so that nothing depends on the order in which a page asks. */
export function drawFate({ seed, oneIn }: Losses, path: string, timesAsked: number): Fate | null {
  const chance = new Chance(sumOf(`${seed} ${timesAsked} ${path}`));
  return chance.happens(oneIn) ? chance.oneOf(fates) : null;
}
