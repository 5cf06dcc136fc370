import { readTyped } from './decimal-text';

/** What was typed key by key at the end of a field, refused keys too, and what the field shows of it. */
export interface Typing {
  keys: string;
  shown: string;
}

/** The sign of a currency is no part of its number, and a Chinese keyboard writes marks of its own. */
const numberIn = (keys: string): string =>
  keys
    .replaceAll('，', ',')
    .replace(/[。．]/g, '.')
    .replace(/[^\d.,-]/g, '');

/**
 * Further keys at the end of a field. The newest may show what an earlier one meant, as the point of "1,990.50" does;
 * where all of them together make no number, it goes with what the field shows. A refused one changes nothing there.
 */
export function typeOn(typing: Typing | undefined, shown: string, added: string, decimals: number): Typing {
  const more = numberIn(added);
  const keys = (typing?.shown === shown ? typing.keys : shown) + more;
  return { keys, shown: readTyped(keys, decimals) ?? readTyped(shown + more, decimals) ?? shown };
}

const typings = new WeakMap<HTMLInputElement, Typing>();

/** For keys that the field has got already: its new text, null when it can't take them. */
export function takeKeys(field: HTMLInputElement, shown: string, added: string, decimals: number): string | null {
  const typing = typeOn(typings.get(field), shown, added, decimals);
  typings.set(field, typing);
  return typing.shown === shown ? null : typing.shown;
}

/** For keys on their way into the field: whether it can't take them. */
export function refusesKeys(field: HTMLInputElement, shown: string, added: string, decimals: number): boolean {
  const typing = typeOn(typings.get(field), shown, added, decimals);
  if (typing.shown !== shown) return false;
  // They never arrive, so this is the last that is heard of them.
  typings.set(field, typing);
  return true;
}

/** What comes next is typed into another text. */
export function forgetKeys(field: HTMLInputElement): void {
  typings.delete(field);
}
