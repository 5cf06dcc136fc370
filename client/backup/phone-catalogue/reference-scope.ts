import { forgetText, keepText } from '../../core/kept-texts';
import { services } from '../../core/services';
import { readJson, readText, removeStored, writeJson } from '../../core/storage';
import type { CatalogReferenceContext, CatalogReferenceKind } from '../services';

/** The last whole lists of categories, units and suppliers that this device has read, for each database and account. */

const kinds: readonly CatalogReferenceKind[] = ['categories', 'units', 'suppliers'];
const entryKey = (scope: string, kind: CatalogReferenceKind): string => `varnoCatalogReference:v1:${scope}:${kind}`;
const deniedKey = (scope: string): string => `varnoCatalogReferenceDenied:v1:${scope}`;

/** Raised whenever a scope is connected anew or refused: what was begun before is out of date. */
const epochs = new Map<string, number>();
const nextEpoch = (scope: string): unknown => epochs.set(scope, (epochs.get(scope) ?? 0) + 1);

export function isDenied(scope: string): boolean {
  return readText(deniedKey(scope)) !== '';
}

export function referenceContext(): CatalogReferenceContext {
  const context = services.catalogBackupContext();
  return { ...context, epoch: epochs.get(context.key) ?? 0, denied: isDenied(context.key) };
}

export function isContextCurrent({ key, resource, epoch }: CatalogReferenceContext): boolean {
  const now = referenceContext();
  return key !== '' && now.key === key && now.resource === resource && now.epoch === epoch && !now.denied;
}

/** A copy of the stored list; null where there is none, or where it may not be read. */
export function cachedReference(kind: CatalogReferenceKind): unknown {
  const { key, canReadBackup, denied } = referenceContext();
  if (!key || !canReadBackup || denied) return null;
  const entry = readJson(entryKey(key, kind));
  if (typeof entry !== 'object' || entry === null || Reflect.get(entry, 'scope') !== key) return null;
  return Reflect.get(entry, 'value') ?? null;
}

export function rememberReference(kind: CatalogReferenceKind, value: unknown, context = referenceContext()): boolean {
  if (!isContextCurrent(context)) return false;
  const { key: scope } = context;
  return writeJson(entryKey(scope, kind), { scope, saved_at: new Date().toISOString(), value });
}

/** The database refuses this device: nothing of its lists stays here. */
export function denyReferences(scope: string): void {
  nextEpoch(scope);
  keepText(deniedKey(scope), '1');
  removeStored(services.catalogCategoryKey(scope));
  for (const kind of kinds) removeStored(entryKey(scope, kind));
  window.dispatchEvent(new CustomEvent('varno:catalog-reference-denied', { detail: { scope } }));
}

export function followCatalogConnection(): void {
  window.addEventListener('varno:catalog-connected', () => {
    const { key } = referenceContext();
    if (!key) return;
    nextEpoch(key);
    forgetText(deniedKey(key));
  });
}
