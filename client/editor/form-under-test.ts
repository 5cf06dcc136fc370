/*
 * Builds a product form for tests out of the real panels and the real form rules. openForm renews
 * the page, empties the shared state, provides recording services, starts the rules and then opens
 * the dialog with its selects filled. Tests reach the fields through field and fill, and read what
 * the form said or asked from the arrays that openForm returned.
 */
import { vi } from 'vitest';
import type { MetadataCategory, MetadataUnit } from '../../contract/editor';
import { editorField, editorForm } from '../core/navigation/product-editor';
import { provide, type Services, services } from '../core/services';
import { state } from '../core/state';
import type { DialogOptions } from '../ui/services';
import { fillPosProductSelects } from './choices/fill-selects';
import details from './details/panel.html?raw';
import panel from './panel.html?raw';
import priceTools from './price-tools/panel.html?raw';
import sales from './sales/panel.html?raw';
import type { EditorMode } from './services';
import { startEditorFormRules } from './start-form';

/**
 * Keyed by the path as it is written in the panel's include comments.
 */
const parts: Record<string, string> = {
  'editor/details/panel.html': details,
  'editor/price-tools/panel.html': priceTools,
  'editor/sales/panel.html': sales,
};

const unit = (id: number, code: string, name = code): MetadataUnit => ({ id, code, name });
const category = (id: number, code: string, margin: number | null): MetadataCategory => ({
  id,
  code,
  name: code,
  tax_rate: 21,
  default_profit_percent: margin,
});

/**
 * The categories offer a whole margin (35), none (null), one above a thousand (1200) and a
 * fraction (12.5), to be picked by code.
 */
export const metadata = {
  categories: [category(1, '01', 35), category(2, '02', null), category(3, '03', 1200), category(4, '04', 12.5)],
  subcategories: [],
  units: [unit(1, '1', 'u'), unit(2, '2', '公斤'), unit(3, '3', 'ml'), unit(4, '4', 'caja')],
};

/**
 * The services keep pushing into these same arrays after openForm has returned, so a test reads
 * them after it has acted.
 */
export interface FormUnderTest {
  said: string[];
  questions: DialogOptions[];
}

/** For tests: the product editor with its own rules and nothing else, open on a product without values. */
export function openForm(mode: EditorMode = 'edit', answers: Partial<Services> = {}): FormUnderTest {
  document.querySelector('dialog[open]')?.remove();
  // An include whose path isn't in parts becomes nothing. The inserted text isn't searched again,
  // so an include inside a part would stay a comment.
  document.body.innerHTML = panel.replace(/<!-- include ([\w./-]+) -->/g, (_, path: string) => parts[path] ?? '');
  // Emptied in place, because other modules hold this same object.
  for (const field of Object.keys(state)) Reflect.deleteProperty(state, field);
  Object.assign(state, { dashboard: null, account: { id: '1' }, posProductMetadata: metadata });
  const said: string[] = [];
  const questions: DialogOptions[] = [];
  // push returns the new length, at least 1, so each confirmation is answered with yes. The
  // caller's answers are spread last and can replace any of these.
  provide({
    notice: (message) => said.push(message),
    showVarnoConfirm: vi.fn(async (options: DialogOptions = {}) => questions.push(options) > 0),
    showVarnoHelp: async () => true,
    ...answers,
  });
  // The page was replaced above, so rules started earlier would be bound to elements that are
  // gone.
  startEditorFormRules();
  const form = editorForm();
  if (form) Object.assign(form.dataset, { mode, barcode: '7790000000017', productLoaded: 'true' });
  const barcode = editorField('barcode');
  if (barcode) barcode.value = '7790000000017';
  document.querySelector('dialog')?.showModal();
  services.resetNewProductDefaults(mode);
  // "01" and "1" are codes from metadata above; outside edit mode the last one is left empty.
  fillPosProductSelects(metadata, '01', mode === 'edit' ? '1' : '');
  return { said, questions };
}

export function field(name: string): HTMLInputElement {
  const found = editorField(name);
  // A misspelt or missing name fails here by name, not later as an error about null.
  if (!found) throw new Error(`The form has no ${name}.`);
  return found;
}

/** Writes as a user would, at once. */
export function fill(name: string, value: string): void {
  const input = field(name);
  input.value = value;
  // Setting value from a script fires no event, so the input event is sent by hand; it bubbles to
  // listeners on the form. No beforeinput goes ahead of it, so rules that refuse at that point
  // don't come into play.
  input.dispatchEvent(new InputEvent('input', { bubbles: true, inputType: 'insertText' }));
}
