/*
 * Publishes the staged saves on `window` and has `sync` run whenever something changes that
 * decides how the phone's keys behave: marks on the form, the dialog opening or closing, the
 * connection, the database or a loaded product.
 */
import { databaseChangeEvent } from '../../core/host/change-stream';
import { isAndroidApp } from '../../core/host/mode';
import { editorDialog, editorForm } from '../../core/navigation/product-editor';
import { categoryBinding } from '../field-values';
import { equal } from './equality';
import { prepareStagedEdit } from './prepare';
import { save } from './save';
import { canStage, obstacle, protectsInputs, shouldStage, sync } from './staging';

const formMarks = ['product-loaded', 'mode', 'backup-first-phase', 'offline-draft', 'offline-create', 'corrected-save'];

/** Changes of products that are made while the database can't take them. */
export function startStagedSaves(): void {
  // Set before the test for the Android app, so it is there in a browser too.
  window.VarnoDeferredProductSaveCore = { prepare: prepareStagedEdit, equal, categoryBinding };
  const [dialog, form] = [editorDialog(), editorForm()];
  if (!isAndroidApp() || !dialog || !form) return;
  window.VarnoAndroidDeferredSave = { shouldStage, canStage, save, sync, protectsInputs, obstacle };
  new MutationObserver(sync).observe(form, { attributeFilter: formMarks.map((mark) => `data-${mark}`) });
  new MutationObserver(sync).observe(dialog, { attributeFilter: ['open'] });
  for (const event of ['online', 'offline']) window.addEventListener(event, sync);
  document.addEventListener(databaseChangeEvent, sync);
  form.addEventListener('posproductloaded', sync);
  // The observers and listeners report only later changes, so the present state needs one call of
  // its own.
  sync();
}
