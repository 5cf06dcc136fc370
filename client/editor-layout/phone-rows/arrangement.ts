/*
 * Moves the editor's existing fields into rows made for the phone. The rows are built once and
 * then filled again by `arrange`, at the start and on each `poseditorlayoutchange`. Elements are
 * moved and not copied, so what is typed in them and their listeners stay. The form's mode decides
 * where the category, pack and status rows go.
 */
import { $ } from '../../core/dom';
import { editorForm } from '../../core/navigation/product-editor';

/** The phone's editor shows first what is changed every day: prices, then offers and stock, then all the rest. */

const cell = (name: string): Element | null => $(`#posProductEditForm [data-pos-field="${name}"]`);
const part = (name: string): Element | null => $(`#posProductEditForm [data-pos-cell-part="${name}"]`);

function row(id: string, className = id): HTMLElement {
  const element = document.createElement('div');
  Object.assign(element, { id, className });
  return element;
}

/**
 * `append` moves an element that already has a place, so filling a row again makes no duplicates.
 * Fields that the page lacks are skipped.
 */
function fill(container: Element, ...cells: (Element | null)[]): void {
  container.append(...cells.filter((element) => element !== null));
}

/** Read as a sum: cartons × pieces + loose ones = the change. */
function buildStockRows(): { sum: HTMLElement; stock: HTMLElement } {
  const sum = row('posEditorStockSum', 'sum android-stock-sum');
  // Spread into an array first, because `children` is live and shrinks while its elements move.
  sum.append(...($('#posCartonStock')?.children ?? []));
  // Here they are always in sight.
  $('#togglePosCartonStock')?.remove();
  part('inventory_delta')?.setAttribute('data-sign', '=');
  return { sum, stock: row('posEditorStockRow', 'android-editor-pair') };
}

interface PhoneRows {
  sum: HTMLElement;
  stock: HTMLElement;
  promotion: HTMLElement;
  codeAndStatus: HTMLElement;
  create: HTMLElement;
}

function placeStock({ sum, stock }: PhoneRows): void {
  const panel = $('.pos-editor-inventory-panel');
  if (!panel) return;
  // Both rows are filled before the panel is emptied. In the other order, fields still lying in
  // the panel would be detached and no longer found by their selectors.
  fill(sum, part('inventory_delta'));
  fill(stock, cell('safe_stock'), part('inventory_reason'));
  panel.replaceChildren(sum, stock);
}

/** A new product begins with its category; one row then says how much is in a piece and in a carton. */
function placeForMode(rows: PhoneRows, isNew: boolean): void {
  const [main, details] = [$('#posEditorMainFields'), $('#posEditorAdvancedFields')];
  const [categories, carton, content] = [$('#posEditorCategoryRow'), $('#posEditorCartonRow'), cell('spec_unit')];
  // Checked before anything moves, so a form that lacks one of these is not left half arranged by
  // this step.
  if (!main || !details || !categories || !carton || !content) return;
  if (isNew) {
    main.prepend(categories);
    // The row takes the place where the content field stood, then takes the field in. On a
    // repeated run the field is already inside, and putting the row before its own child would
    // throw.
    if (content.parentElement !== rows.create) content.before(rows.create);
    rows.create.append(content, carton);
    details.prepend(rows.codeAndStatus);
  } else {
    // Undoes the row for new products: its fields return to where it stood. If it was never placed
    // it has no parent, and nothing happens.
    rows.create.replaceWith(...rows.create.children);
    details.prepend(categories, rows.codeAndStatus);
  }
  // Appended on each run, so both end up last in the main part again after the other moves.
  fill(main, rows.promotion, $('#posEditorCommercialExtras'));
}

export function startPhoneRows(): void {
  const form = editorForm();
  if (!form || !$('.pos-editor-inventory-panel')) return;
  const rows: PhoneRows = {
    ...buildStockRows(),
    promotion: row('posEditorPromotionRow', 'android-editor-pair'),
    codeAndStatus: row('posEditorCodeStatusRow', 'android-editor-pair'),
    create: row('posEditorCreatePackRow', 'android-editor-create-pack-row'),
  };
  $('#posEditorCommercialExtras')?.classList.add('android-editor-commercial-extras');
  part('internal_code')?.classList.add('pos-editor-existing-only', 'android-internal-code');
  const arrange = (): void => {
    fill(rows.promotion, cell('promotion_start_quantity'), cell('promotion_price'));
    fill(rows.codeAndStatus, part('internal_code'), cell('is_disabled'));
    placeStock(rows);
    placeForMode(rows, form.dataset.mode === 'create');
  };
  form.addEventListener('poseditorlayoutchange', arrange);
  arrange();
}
