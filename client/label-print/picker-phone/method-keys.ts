import { $, html, rawHtml, setHtml } from '../../core/dom';
import { icon } from '../../ui/look/icons';
import { putLast } from '../../ui/reorder/lists';
import { searchMethodLabels } from '../../ui/settings/search-methods';
import { labelSearchMode, setLabelSearchMode } from '../picker/search';
import { readTableRecord } from '../picker-table/settings';
import { scanForList } from './camera';
import { type LabelSearchMethod, normalizeLabelSearchMethods } from './search-methods';

/** The keys below the phone's search box: those that the user has chosen, in his order. */

const row = (): HTMLElement | null => $('#lpSearchModes');

const keyOf = (method: LabelSearchMethod): HTMLElement | null =>
  method === 'category'
    ? $('#lpCategoryOpen')
    : $(`#labels ${method === 'scan' ? '#lpScanProduct' : `[data-label-search-mode="${method}"]`}`);

const textModes = ['keyword', 'barcode', 'supplier', 'internal', 'similar'] as const;

export function applyPhoneSearchMethods(methods = normalizeLabelSearchMethods(readTableRecord().searchMethods)): void {
  const { order, selected } = methods;
  const keys = row();
  if (!keys) return;
  // A terminal with a scanner of its own needs no key for the camera.
  const visible = window.VarnoSunmiHandheld?.methods([...selected]) ?? selected;
  for (const method of order) keyOf(method)?.toggleAttribute('hidden', !visible.includes(method));
  putLast(
    keys,
    [...order.map(keyOf), $('#lpFilterToggle')].filter((key) => key !== null),
  );
  if (visible.includes(labelSearchMode())) return;
  const next = order.find((method) => visible.includes(method) && textModes.some((mode) => mode === method));
  setLabelSearchMode(textModes.find((mode) => mode === next) ?? 'barcode');
}

/** Of the desktop's search bar all keys stand below the box, with one for the camera and one for the list's filters. */
export function arrangeSearchKeys(): void {
  const keys = row();
  const category = $('#lpCategoryOpen');
  if (!keys || !category) return;
  keys.className = 'label-mobile-query-actions';
  keys.append(category);
  keys.insertAdjacentHTML(
    'beforeend',
    html`<button class="key" type="button" id="lpScanProduct"></button>
    <button class="key" type="button" id="lpFilterToggle" aria-controls="lpFilters" aria-expanded="false">筛选<span class="fold-toggle" aria-hidden="true">${rawHtml(icon('down', 'small'))}</span></button>`
      .text,
  );
  for (const method of normalizeLabelSearchMethods(null).order) {
    const key = keyOf(method);
    key?.classList.add('key');
    setHtml(key, html`${method === 'scan' && rawHtml(icon('scan', 'small'))}${searchMethodLabels[method]}`);
  }
  $('#lpScanProduct')?.addEventListener('click', ({ currentTarget }) => {
    if (currentTarget instanceof HTMLElement) void scanForList(currentTarget);
  });
}
