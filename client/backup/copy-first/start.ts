import { editorDialog, editorForm, isEditorOpen } from '../../core/navigation/product-editor';
import { provide, services } from '../../core/services';
import { state } from '../../core/state';
import { comparedFields, differences } from './compare';
import { startPanel } from './panel';
import { backupFirstOptions } from './product-editor';
import { confirmBackupFirstProduct } from './save-gate';
import type { BackupFirstModule, BackupFirstProduct } from './services';
import { createBackupFirstProduct } from './session';

/** The page has one session of its own, which is made when the first product opens. */
function backupFirstModule(): BackupFirstModule {
  let session: BackupFirstProduct | null = null;
  return {
    create: createBackupFirstProduct,
    differences,
    fields: comparedFields,
    open: async (barcode, options) => {
      const own = window.LumatraAppBridge?.backupFirstOptions;
      if (!session && own) session = createBackupFirstProduct(own());
      return session?.open(barcode, options) ?? false;
    },
    reset: () => session?.reset(),
    requireVerification: (barcode) => session?.requireVerification(barcode) ?? false,
    beforeSave: async () => session?.beforeSave() ?? true,
    accept: async (choices) => session?.accept(choices) ?? false,
    retry: async () => session?.retry() ?? false,
    refresh: () => session?.refresh(),
    hasSession: () => session?.hasSession() ?? false,
  };
}

const tryOpenBackupFirstProduct: typeof services.tryOpenBackupFirstProduct = async (barcode, options = {}) => {
  if (!services.canUseBackupFirstProduct() || options.isCurrent?.() === false) return false;
  const timing = window.VarnoProductReadTiming;
  const trace = timing?.begin(barcode, state.databaseConnection?.mode);
  // Who asked for the product may turn to other things once it is shown; the user still edits it.
  const isOpen = (await window.VarnoBackupFirstProduct?.open(barcode)) ?? false;
  if (isOpen) trace?.markPreview();
  else if (trace && timing?.capture() === trace) timing.reset();
  return isOpen;
};

/** On the phone a product opens from its copy at once, and is checked while the user begins. */
export function start(): void {
  const [form, dialog] = [editorForm(), editorDialog()];
  const bridge = window.LumatraAppBridge;
  if (!form || !dialog || !bridge) return;
  const backupFirstProduct = backupFirstModule();
  window.VarnoBackupFirstProduct = backupFirstProduct;
  bridge.backupFirstOptions = backupFirstOptions;
  provide({ tryOpenBackupFirstProduct, confirmBackupFirstProduct });
  startPanel(form);
  dialog.addEventListener('close', () => {
    if (!isEditorOpen()) backupFirstProduct.reset();
  });
}
