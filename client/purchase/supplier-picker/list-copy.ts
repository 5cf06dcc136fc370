import { isAndroidFullCatalogMode } from '../../core/host/mode';

/** A phone that has to do without the database later needs the list of suppliers before that. */

async function copySuppliers(): Promise<void> {
  const reference = window.VarnoCatalogReference;
  const { key, offline } = reference?.context() ?? {};
  if (!reference || !key || offline) return;
  await window.VarnoAndroidReadBudget?.idle();
  await reference.suppliers({ backgroundRead: true });
}

export function keepSupplierCopy(): void {
  if (!isAndroidFullCatalogMode()) return;
  // Without it the last copy serves, or a typed name.
  const copy = (): void => void copySuppliers().catch(() => {});
  window.addEventListener('varno:catalog-connected', copy);
  copy();
}
