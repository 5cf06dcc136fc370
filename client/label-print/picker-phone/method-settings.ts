/*
 * Adds the search methods and a further sort order to the dialog with the list's settings. Opening
 * it fills `draft` from the saved record; ticks, dragging and the reset change only that draft,
 * and submitting the form stores it and applies it to the keys below the search box. The sort
 * order stands apart: choosing one takes effect at once, without a submit.
 */
import { $, html, type Markup, rawHtml, setHtml } from '../../core/dom';
import { services } from '../../core/services';
import { icon } from '../../ui/look/icons';
import { searchMethodLabels, withSearchMethod } from '../../ui/settings/search-methods';
import { labelPrintColumns } from '../picker-table/columns';
import { labelSort, sortLabelsBy } from '../picker-table/order';
import { changeTableRecord, readLabelTableSettings, readTableRecord } from '../picker-table/settings';
import { applyPhoneSearchMethods } from './method-keys';
import { type LabelSearchMethod, type LabelSearchMethods, normalizeLabelSearchMethods } from './search-methods';

/** On a phone the list's settings also say how to search, and by what else to put the products in order. */

/** What the dialog shows while it is open. */
let draft: LabelSearchMethods | null = null;

const dialog = (): HTMLDialogElement | null => $('#lpTableSettingsDialog');
const list = (): HTMLElement | null => $('#lpSearchMethodList');

const option = (method: LabelSearchMethod, isShown: boolean): Markup =>
  html`<div class="android-search-method-option" data-search-method-option="${method}">
    <label class="tick"><input type="checkbox" aria-label="显示${searchMethodLabels[method]}"${isShown && html` checked`}><i>${rawHtml(icon('check'))}</i></label>
    <span class="android-search-method-name" data-search-drag role="button" tabindex="0" aria-label="长按拖动${searchMethodLabels[method]}排序">${searchMethodLabels[method]}</span>
  </div>`;

/**
 * Sets the draft and draws it in one step, so the two agree. The reset comes through here as well
 * and is stored only with the next submit.
 */
function showMethods(methods: LabelSearchMethods): void {
  draft = methods;
  setHtml(list(), html`${methods.order.map((method) => option(method, methods.selected.includes(method)))}`);
}

function tick({ target }: Event): void {
  const row = target instanceof HTMLInputElement ? target.closest<HTMLElement>('[data-search-method-option]') : null;
  // Looking the row's text up in the draft's order gives a proper method, and undefined for a row
  // that the draft doesn't know or when there is no draft.
  const method = draft?.order.find((each) => each === row?.dataset.searchMethodOption);
  if (!draft || !method || !(target instanceof HTMLInputElement)) return;
  draft = withSearchMethod(draft, method, target.checked);
  // The box follows the draft: if withSearchMethod doesn't take the change over, the tick goes
  // back to what it was.
  target.checked = draft.selected.includes(method);
}

/**
 * Left and right move a method by one place, up and down by three; other keys give undefined.
 */
const steps: Partial<Record<string, number>> = { ArrowLeft: -1, ArrowRight: 1, ArrowUp: -3, ArrowDown: 3 };

function followOrder(): void {
  window.VarnoReorder?.bind(list(), {
    row: '[data-search-method-option]',
    handle: '[data-search-drag]',
    ticks: true,
    key: ({ dataset }) => dataset.searchMethodOption ?? '',
    canStart: () => draft !== null,
    keyboardStep: (key) => steps[key],
    onCommit({ keys }) {
      // The keys come back as plain strings read from the rows, so they are normalized before they
      // become the order. The ticked methods stay as they are.
      if (draft) draft = { ...draft, order: normalizeLabelSearchMethods({ order: keys }).order };
    },
  });
}

/**
 * These columns are left out of the further orders, whose first entry points to the sorting above
 * the list.
 */
const withKeysAbove = new Set<string>(['name', 'specification', 'retail_price', 'barcode', 'source_updated_at']);

function showFurtherOrders(): void {
  // Only columns that the table shows now are offered, so the choices are built anew each time the
  // dialog opens. If the list is sorted by a column that isn't among them, no option is marked and
  // the select stands on its first entry.
  const columns = readLabelTableSettings().columns.filter(({ key, visible }) => visible && !withKeysAbove.has(key));
  const { key: sorted } = labelSort();
  setHtml(
    $('#lpFurtherSort'),
    html`<option value="">用列表上面的排序</option>${columns.map(
      ({ key, label }) => html`<option value="${key}"${key === sorted && html` selected`}>按${label}</option>`,
    )}`,
  );
}

function sortFurther({ target }: Event): void {
  const column = target instanceof HTMLSelectElement && labelPrintColumns.find(({ key }) => key === target.value);
  // A value that is no column's key leaves the present order alone; it doesn't reset it.
  if (!column) return;
  sortLabelsBy(column.key);
  services.renderLabelProducts();
}

const sections = html`<section class="lp-phone-list-settings">
    <header><b>搜索方式</b><button class="key dense" type="button" id="lpSearchMethodsReset">恢复默认</button></header>
    <p class="note">勾选要显示的，长按名称拖动排序。</p>
    <div class="android-search-methods" id="lpSearchMethodList"></div>
    <label class="field"><span class="cap">其他排序</span><select class="box" id="lpFurtherSort"></select></label>
  </section>`;

/** The table's own settings have been saved by then, or the dialog is still open and says why not. */
function save(): void {
  // While the dialog is still open the draft is kept, so the user can correct the table's settings
  // and submit again without losing his ticks.
  if (!draft || dialog()?.open) return;
  changeTableRecord({ searchMethods: draft });
  applyPhoneSearchMethods(draft);
  // Without a draft, ticks are ignored and dragging can't start until the dialog is opened again.
  draft = null;
}

export function addPhoneListSettings(): void {
  const title = $('#lpTableSettingsTitle');
  if (title) title.textContent = '界面设置';
  dialog()?.classList.remove('has-column-widths');
  // The section has to be in the dialog before the lines below, which look up its list, select and
  // reset key to attach their listeners.
  dialog()?.querySelector('.inquiry-settings-scroll')?.insertAdjacentHTML('afterbegin', sections.text);
  list()?.addEventListener('change', tick);
  followOrder();
  $('#lpFurtherSort')?.addEventListener('change', sortFurther);
  $('#lpSearchMethodsReset')?.addEventListener('click', () => showMethods(normalizeLabelSearchMethods(null)));
  $('#lpTableSettings')?.addEventListener('click', () => {
    showMethods(normalizeLabelSearchMethods(readTableRecord().searchMethods));
    showFurtherOrders();
  });
  // Listeners on one element run in the order they were added, and save expects the table's own
  // settings to be dealt with already, so this one belongs after theirs.
  $('#lpTableSettingsForm')?.addEventListener('submit', save);
}
