import { readTyped } from './decimal-text';
import { isPriceField } from './field-kinds';
import { hasForeignSign, plainSigns } from './plain-signs';

/** What was typed key by key at the end of a field, refused keys too, and what the field shows of it. */
export interface Typing {
  keys: string;
  shown: string;
}

/** What may stand beside a number is no part of it; with any other sign there is none, not even a part of one. */
const numberIn = (keys: string): string => (hasForeignSign(keys) ? '' : plainSigns(keys).replace(/[^\d.,-]/g, ''));

/** How many decimals a reading may have; the next one counts where the first makes no number. */
type Readings = readonly number[];

/** Where an amount may have three decimals, as in dollars, "1.500" is a thousand and a half all the same. */
export const amountReadings = (decimals: number): Readings => [Math.min(decimals, 2), decimals];

const readingsOf = (field: HTMLInputElement, decimals: number): Readings =>
  isPriceField(field) ? amountReadings(decimals) : [decimals];

function readInTurn(keys: string, readings: Readings): string | null {
  for (const decimals of readings) {
    const text = readTyped(keys, decimals);
    if (text !== null) return text;
  }
  return null;
}

/**
 * Further keys at the end of a field. The newest may show what an earlier one meant, as the point of "1,990.50" does;
 * where all of them together make no number, it goes with what the field shows. A refused one changes nothing there.
 */
export function typeOn(typing: Typing | undefined, shown: string, added: string, readings: Readings): Typing {
  const more = numberIn(added);
  const keys = (typing?.shown === shown ? typing.keys : shown) + more;
  return { keys, shown: readInTurn(keys, readings) ?? readInTurn(shown + more, readings) ?? shown };
}

const typings = new WeakMap<HTMLInputElement, Typing>();

/** For keys that the field has got already: its new text, null when it can't take them. */
export function takeKeys(field: HTMLInputElement, shown: string, added: string, decimals: number): string | null {
  const typing = typeOn(typings.get(field), shown, added, readingsOf(field, decimals));
  typings.set(field, typing);
  return typing.shown === shown ? null : typing.shown;
}

/** For keys on their way into the field: whether it can't take them. */
export function refusesKeys(field: HTMLInputElement, shown: string, added: string, decimals: number): boolean {
  const typing = typeOn(typings.get(field), shown, added, readingsOf(field, decimals));
  if (typing.shown !== shown) return false;
  // They never arrive, so this is the last that is heard of them.
  typings.set(field, typing);
  return true;
}

/** What comes next is typed into another text. */
export function forgetKeys(field: HTMLInputElement): void {
  typings.delete(field);
}
