import { isRecord } from '../../core/json-record';
import { readJson } from '../../core/storage';
import { normalizeSearchMethods } from '../detail-search/methods';
import { keepSetting } from '../keep-setting';
import type { SalesDetailExtras } from '../services';
import { salesDetailFields } from './fields';

/** What an account has chosen for the details of a shop: the cards' fields and the ways to search. */

type Field = SalesDetailExtras['fields'][number];

const sizes = { least: 11, usual: 14, greatest: 18 };

/** Only known fields count, each once; what is new since then stands last and hidden. */
export function normalizeDetailExtras(stored?: unknown): SalesDetailExtras {
  const { fields, searchMethods, fontSize } = isRecord(stored) ? stored : {};
  const chosen = new Map<string, Field>();
  for (const entry of Array.isArray(fields) ? fields : []) {
    const known = isRecord(entry) && salesDetailFields.find(({ key }) => key === entry.key);
    if (known && !chosen.has(known.key)) chosen.set(known.key, { ...known, visible: entry.visible === true });
  }
  for (const field of salesDetailFields)
    if (!chosen.has(field.key)) chosen.set(field.key, { ...field, visible: false });
  return {
    version: 1,
    fontSize: Math.min(sizes.greatest, Math.max(sizes.least, Number(fontSize) || sizes.usual)),
    searchMethods: normalizeSearchMethods(searchMethods),
    fields: [...chosen.values()],
  };
}

export const detailExtrasScope = (): string => window.VarnoSalesDetailsControl?.scope() || 'local';
const storageKey = (scope: string): string => `lumatraSalesDetailExtrasV1:${scope}`;

let kept: { readonly scope: string; readonly extras: SalesDetailExtras } | null = null;

/** Under which account and shop they were last read. */
export const keptExtrasScope = (): string | null => kept?.scope ?? null;

export function forgetDetailExtras(): void {
  kept = null;
}

export function detailExtras(): SalesDetailExtras {
  const scope = detailExtrasScope();
  if (kept?.scope !== scope) kept = { scope, extras: normalizeDetailExtras(readJson(storageKey(scope))) };
  return kept.extras;
}

/** Throws with a message for the user. */
export function keepDetailExtras(extras: SalesDetailExtras): void {
  const scope = detailExtrasScope();
  keepSetting(storageKey(scope), extras);
  kept = { scope, extras };
}
