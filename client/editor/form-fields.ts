/*
 * Finds a field of the product form by its name attribute, with the editor's dialog and form
 * passed on beside it.
 */
import { $ } from '../core/dom';

export { editorDialog, editorForm } from './editor-keys-page';

export function editorField<T extends Element = HTMLInputElement>(name: string): T | null {
  return $<T>(`#posProductEditForm [name="${name}"]`);
}
