/*
 * Starts the arranged editor in the Android app and offers it to other scripts through two objects
 * on window. Without the form or the workspace nothing is set up. The settings dialog is only
 * registered here, to be provided later.
 */
import { $ } from '../../core/dom';
import { isAndroidApp } from '../../core/host/mode';
import { provideLater } from '../../core/later-areas';
import { editorForm } from '../../core/navigation/product-editor';
import { services } from '../../core/services';
import { applyLayout, followEditor, revealField } from './apply';
import { editorLayoutCore } from './model';
import { readLayout } from './stored';

function currency(): 'USD' | 'ARS' | null {
  // Null means that no layout of the user's is on, so the currency stored in it doesn't count.
  const { enabled, previewCurrency } = readLayout();
  return enabled ? previewCurrency : null;
}

/** On the phone every account arranges the editor for itself. Start it after whatever puts the fields into rows. */
export function startLayout(): void {
  const [form, workspace] = [editorForm(), $('#posEditorWorkspace')];
  if (!isAndroidApp() || !form || !workspace) return;
  window.VarnoAndroidEditorLayoutCore = editorLayoutCore;
  provideLater('editor-layout-settings', 'openEditorLayoutSettings');
  followEditor(form, workspace);
  window.VarnoAndroidEditorLayout = {
    apply: applyLayout,
    open: () => void services.openEditorLayoutSettings(),
    currency,
    reveal: revealField,
  };
  // Comes before the event, so whoever waits for it finds the layout applied and both objects in
  // place.
  applyLayout();
  window.dispatchEvent(new Event('varno-editor-layout-ready'));
}
