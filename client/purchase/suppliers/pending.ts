/*
 * Publishes a provisional supplier directory that can be called before the real one has loaded.
 * Calls that need real work wait for the area 'suppliers' and are then handed to whatever
 * directory has replaced this one. The others answer at once with an empty or neutral result.
 */
import { areaReady } from '../../core/later-areas';
import { showFailure } from '../../core/requests/show-failure';
import type { SupplierDirectory, SupplierIntent } from '../services';

/** Whoever opens a product or the settings before the suppliers are there waits for them. */
export function publishSuppliersPending(): void {
  const whenThere = async (use: (directory: SupplierDirectory) => unknown): Promise<void> => {
    try {
      await areaReady('suppliers');
    } catch (error) {
      showFailure(error);
      return;
    }
    const directory = window.VarnoSupplierDirectory;
    // Had nothing replaced it, handing the call on would lead back into this same object, which
    // would wait and call itself again without end.
    if (directory && directory !== standIn) await use(directory);
  };
  let intent: SupplierIntent | null = null;
  const standIn: SupplierDirectory = {
    catalogContext: () => ({ resource: '', catalogVersion: 0, valid: false, canManage: false, key: '', target: null }),
    refreshCatalogSuppliers: () => undefined,
    openManage: () => whenThere((directory) => directory.openManage?.()),
    // Asked after the waiting and not before: the caller may have moved on meanwhile.
    load: (options) => whenThere((directory) => (options.isActive() ? directory.load(options) : undefined)),
    loadLocalCreate: (options) => {
      // Kept before the waiting begins, so `captureLocalCreate` can return it straight away.
      ({ intent } = options);
      return whenThere((directory) => options.isActive() && directory.loadLocalCreate?.(options));
    },
    // Whoever saves at once loses no choice that he made earlier.
    captureLocalCreate: () => intent,
    resumeChanges: (changes) => void whenThere((directory) => directory.resumeChanges?.(changes)),
    configure: () => {},
    reset: () => {
      intent = null;
    },
    applyTo: () => {},
    captureDraft: () => () => {},
    handlesEditor: () => false,
  };
  window.VarnoSupplierDirectory = standIn;
}
