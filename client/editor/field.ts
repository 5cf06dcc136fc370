/*
 * Finds a field of the product form by its name attribute, or gives null, and passes on the
 * editor's dialog and form.
 */
import { $ } from '../core/dom';

export { editorDialog, editorForm } from './dialog';

export function editorField<T extends Element = HTMLInputElement>(name: string): T | null {
  return $<T>(`#posProductEditForm [name="${name}"]`);
}
