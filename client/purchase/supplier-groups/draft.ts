/*
 * Keeps a product's supplier groups while the editor is elsewhere and brings them back.
 * captureGroups returns a function that puts a copy of the captured state in place, then draws it,
 * loads it or hands it to refreshCore.
 */
import { errorMessage } from '../../core/requests/error';
import type { DraftRestorer } from '../../saving/services';
import { checkCore, dropGroups, loadGroups } from './loading';
import { holdState, isCoreOutdated, type SupplierGroupState, shown } from './shown';

/** The groups of a product that the editor turns back to, with what the user had changed. */

const changed = '这件商品的供应商刚刚在别处改过，请重新打开商品核对。';

export function captureGroups(): DraftRestorer {
  const { state: captured, resumed } = shown;
  return (isActive) => {
    dropGroups();
    shown.resumed = resumed;
    if (!captured) {
      shown.draw();
      return;
    }
    const state: SupplierGroupState = { ...captured, loadAbort: null, choiceLoading: false };
    shown.state = state;
    // A reading under way at the capture isn't taken over, so it starts anew: with a core the
    // user's changes are kept, without one everything is loaded.
    if (state.core && (state.loading || isCoreOutdated(state))) void refreshCore(state);
    else if (state.loading) void loadGroups(isActive);
    else shown.draw();
  };
}

/** Reads the product's suppliers again and keeps the user's changes, if they are still those that he saw. */
export async function refreshCore(state: SupplierGroupState): Promise<void> {
  const { core } = state;
  if (!core) return;
  state.loadAbort?.abort();
  const abort = new AbortController();
  Object.assign(state, { loadAbort: abort, loading: true, refreshFailed: false, error: '' });
  shown.draw();
  const isSame = holdState(state);
  // A second refresh of the same state replaces loadAbort, which makes the first one outdated too.
  const isCurrent = (): boolean => isSame() && state.loadAbort === abort;
  try {
    const options = { signal: abort.signal, resourceId: core.resource };
    const present = await window.VarnoProductEditorContext?.whenRead(core.barcode, options);
    if (!isCurrent()) return;
    if (!present) throw new Error(changed);
    checkCore(present);
    // The changes were made against these three values: if generation 5 was seen and 6 is read,
    // the old core stays and the error is shown.
    const isAsSeen =
      present.supplier_resource === core.supplier_resource &&
      present.physical_binding_generation === core.physical_binding_generation &&
      present.supplier_capabilities.catalogs === state.catalogVersion;
    if (!isAsSeen) throw new Error(changed);
    state.core = present;
  } catch (error) {
    if (isCurrent()) Object.assign(state, { refreshFailed: true, error: errorMessage(error) });
  }
  if (!isCurrent()) return;
  state.loading = false;
  shown.draw();
}
