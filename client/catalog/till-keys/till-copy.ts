import { type CategoryShortcut, type CategoryShortcutConfig, catalogPaths } from '../../../contract/catalog';
import type { CheckoutApi } from '../../checkout/services';
import type { CheckoutCategoryShortcut } from '../services';
import { parse } from './parse';

/** The keys as the open till knows them. Without them every entry is a code or a name. */

let known: { scope: string; items: readonly CategoryShortcut[] } = { scope: '', items: [] };
let readings = 0;

export function forgetTillKeys(): void {
  known = { scope: '', items: [] };
}

export async function refreshCheckout(api: CheckoutApi, scopeNow: () => string): Promise<void> {
  const scope = scopeNow();
  readings += 1;
  const reading = readings;
  forgetTillKeys();
  try {
    const { supported, items } = await api<CategoryShortcutConfig>(catalogPaths.shortcuts);
    if (reading !== readings || scopeNow() !== scope || supported !== true || !Array.isArray(items)) return;
    known = { scope, items };
  } catch {
    // the till works without keys, and reads them again when it is opened
  }
}

export const parseCheckout = (text: string, scope: string): CheckoutCategoryShortcut | null =>
  parse(text, known.scope === scope ? known.items : []);
