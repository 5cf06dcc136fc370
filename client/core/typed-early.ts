import { isRecord } from './json-record';
import { readJson, removeStored, writeJson } from './storage';

/** What somebody has typed into a page whose program wasn't there yet, held while the page starts anew. */

const typedKey = 'varno-typed-early';

const nameOf = ({ id, name }: HTMLInputElement): string => id || name;
const fields = (kind: string): HTMLInputElement[] => [...document.querySelectorAll<HTMLInputElement>(`input${kind}`)];

/** Nothing puts it back: no secret is ever kept. */
export const hasTypedSecret = (): boolean => fields('[type="password"]').some(({ value }) => value !== '');

/** Answers whether nothing gets lost but secrets. */
export function keepTyped(): boolean {
  const typed = fields(':not([type="password"], [type="hidden"], [type="file"])').filter(
    ({ value, defaultValue }) => value !== defaultValue,
  );
  const texts = Object.fromEntries(typed.map((field) => [nameOf(field), field.value]));
  return typed.length === 0 || writeJson(typedKey, texts, 'session');
}

/** Once the fields are there, and before the page's program reads them. */
export function putTypedBack(): void {
  const fill = (): void => {
    const typed = readJson(typedKey, 'session');
    removeStored(typedKey, 'session');
    if (!isRecord(typed)) return;
    for (const field of fields('')) {
      const text = typed[nameOf(field)];
      if (typeof text === 'string') field.value = text;
    }
  };
  document.addEventListener('readystatechange', fill, { once: true });
}
