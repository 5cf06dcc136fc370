import { bindCategoryChanges, changedFields, compareFields, editable, same } from './comparing';
import { provideProductDrafts } from './store';
import { basicSyncBlockReason, readEditorForSync, sameProductIdentity, syncOne } from './sync-one';

/** Changes that the phone keeps until the database can be reached: where they are, and how they get there. */
export function startProductDrafts(): void {
  provideProductDrafts();
  window.VarnoOfflineProductDrafts = Object.freeze({
    editable,
    same,
    changedFields,
    bindCategoryChanges,
    compareFields,
    readEditorForSync,
    sameProductIdentity,
    basicSyncBlockReason,
    syncOne,
  });
}
