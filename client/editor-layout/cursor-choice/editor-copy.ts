/*
 * Makes the copy of the product editor in which a cursor field is chosen, and the styles that go
 * with it. copyEditor clones the dialog, empties its controls, marks the usable ones as targets,
 * strips parts that don't belong in a still picture and prefixes the ids. copiedStyles rewrites
 * the page's id rules with the same prefix, so the two must stay in step. The caller puts both
 * into the document and takes them out again.
 */
import { editorDialog, editorForm } from '../../core/navigation/product-editor';
import { isUsableField } from '../cursor/preferred-field';

/** The editor as it looks, but empty and dead: only its fields can be pointed at. */

const prefix = 'focusCopy_';
const moving = [
  '.pos-editor-actions',
  '.menu',
  '.ui-toast',
  '.pos-editor-skip-badge',
  '.pos-editor-skip-trail',
  '.pos-read-view',
  '#posProductNamePreview',
  '.pos-promotions',
  '.pos-price-panel',
  '[role="alert"]',
  '.help-popover',
  '#androidEditorLayoutMore',
  'kbd',
].join();
const references = ['for', 'aria-controls', 'aria-labelledby', 'aria-describedby', 'aria-activedescendant', 'list'];

export const pickerId = 'androidFocusPicker';

/** What the copy of this field is stored as. */
function nameOf(source: HTMLElement): string {
  const cell = source.closest<HTMLElement>('[data-pos-field]')?.dataset.posField;
  // Empty values fall through to the next choice: name, skip key, id, then the key of the
  // surrounding cell.
  return source.getAttribute('name') || source.dataset.skipKey || (source.id ? source.id : (cell ?? ''));
}

/**
 * Empties any control, but offers it as a target only if its source is usable. The check needs the
 * source because isUsableField asks whether the field lies in the real editor's form, which is
 * false for a copy.
 */
function offer(copy: HTMLElement, source: Element | undefined): void {
  const isControl = copy instanceof HTMLInputElement || copy instanceof HTMLTextAreaElement;
  if (isControl) {
    copy.value = '';
    copy.placeholder = '';
    copy.readOnly = true;
  }
  if (copy instanceof HTMLInputElement) copy.checked = false;
  if (copy instanceof HTMLSelectElement) copy.replaceChildren();
  copy.tabIndex = -1;
  copy.removeAttribute('required');
  if (!isUsableField(source ?? null) || !(source instanceof HTMLElement) || copy.matches('select[hidden]')) return;
  // Browsers send no clicks for a disabled control, so it couldn't be pointed at.
  copy.removeAttribute('disabled');
  copy.dataset.focusTarget = nameOf(source);
}

function rename(copy: Element): void {
  for (const element of [copy, ...copy.querySelectorAll('*')]) {
    if (element.id) element.id = prefix + element.id;
    for (const name of references) {
      const ids = element.getAttribute(name);
      // An attribute may hold several ids: "a b" becomes "focusCopy_a focusCopy_b".
      if (ids)
        element.setAttribute(
          name,
          ids
            .split(' ')
            .map((id) => prefix + id)
            .join(' '),
        );
    }
  }
}

/** The page's rules go by ids, which can't stand twice. */
export function copiedStyles(): HTMLStyleElement {
  // Holds the ids inside the dialog but not the dialog's own, which is why that one is replaced
  // separately below.
  const ids = new Set([...(editorDialog()?.querySelectorAll('[id]') ?? [])].map(({ id }) => id));
  const rename = (css: string): string =>
    css.replace(/#([\w-]+)/g, (whole, id: string) => {
      if (id === 'posProductEditor') return `#${pickerId}`;
      return ids.has(id) ? `#${prefix}${id}` : whole;
    });
  const rules = [...document.styleSheets].flatMap((sheet) => {
    try {
      return [...sheet.cssRules].map(({ cssText }) => cssText);
    } catch {
      // Another server's style sheet may be used, not read.
      return [];
    }
  });
  const style = document.createElement('style');
  // Rules by class or element already reach the copy, so just those containing # are repeated.
  style.textContent = rules
    .filter((rule) => rule.includes('#'))
    .map(rename)
    .join('\n');
  return style;
}

export function copyEditor(): HTMLDialogElement | null {
  const [dialog, form] = [editorDialog(), editorForm()];
  const copy = dialog?.cloneNode(true);
  if (!form || !(copy instanceof HTMLDialogElement)) return null;
  const copiedForm = copy.querySelector('form');
  if (!copiedForm) return null;
  // Both are in the same order until something is taken away.
  const sources = [...form.querySelectorAll('input, textarea, select')];
  // Controls are paired with their sources by position alone.
  for (const [index, control] of [...copiedForm.querySelectorAll<HTMLElement>('input, textarea, select')].entries()) {
    offer(control, sources[index]);
  }
  // Some of these are found by id, so this has to come before rename.
  for (const element of copy.querySelectorAll(moving)) element.remove();
  for (const element of copy.querySelectorAll('output')) element.textContent = '—';
  for (const element of copy.querySelectorAll('[role="status"], textarea')) element.textContent = '';
  for (const image of copy.querySelectorAll('img')) image.remove();
  // Groups that the layout hides are shown here, so their fields can be chosen as well.
  for (const element of copy.querySelectorAll('.ael-hidden-group, .has-clamped-preview')) {
    element.classList.remove('ael-hidden-group', 'has-clamped-preview');
  }
  for (const element of copy.querySelectorAll<HTMLDetailsElement>('details.pos-fold')) element.open = true;
  copiedForm.removeAttribute('method');
  Object.assign(copiedForm.dataset, { mode: 'edit', productLoaded: 'true' });
  delete copiedForm.dataset.barcode;
  delete copiedForm.dataset.readOnly;
  rename(copy);
  // An open editor is cloned with its open attribute, and showModal throws on a dialog that has
  // it.
  copy.removeAttribute('open');
  // aria-labelledby would win over the label set below.
  copy.removeAttribute('aria-labelledby');
  delete copy.dataset.androidCustomLayout;
  // Comes after rename, which has prefixed this id too; the rules from copiedStyles expect
  // pickerId.
  Object.assign(copy, { id: pickerId, ariaLabel: '选择默认光标位置' });
  copy.classList.add('android-focus-picker');
  return copy;
}
