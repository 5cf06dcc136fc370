/*
 * Moves the existing cells of the product form into the layout for the given mode and host. First
 * the cells of each row are gathered into their row, then rows and single cells go to the main or
 * the details container in the order listed. Since append moves an element instead of copying it,
 * the same form can be arranged again and again, and a cell such as short_name travels between the
 * two containers.
 */
import { $ } from '../../core/dom';
import { isAndroidInquiryClient, isWindowsProductClient } from '../../core/host/mode';
import type { EditorMode } from '../services';

/** Where the cells of the form stand. It is also the order in which wrong fields are named. */

const groups: Record<string, readonly string[]> = {
  posEditorCartonRow: ['carton_price', 'carton_quantity'],
  posEditorTaxRow: ['cost_price', 'total_fee_percent', 'after_tax_price'],
  posEditorSaleRow: ['profit_percent', 'suggested_retail_price', 'retail_price'],
  posEditorCategoryRow: ['category_code', 'subcategory_code'],
};

/**
 * Names with "#" are ids of whole rows; the others are data-pos-field values. cell tells them
 * apart by that sign.
 */
const prices = ['#posEditorCategoryRow', '#posEditorCartonRow', '#posEditorTaxRow', '#posEditorSaleRow', 'price_tools'];
const stock = ['safe_stock', 'promotion_start_quantity', 'promotion_price', 'is_disabled'];

interface Columns {
  main: readonly string[];
  details: readonly string[];
}

const standard: Columns = {
  main: ['name', 'chinese_name', 'spec_unit', ...prices],
  details: ['additional_info', 'short_name', ...stock],
};
/** Who creates a product at a desk sees its short name come into being. */
const desktopCreate: Columns = {
  main: ['name', 'chinese_name', 'short_name', 'spec_unit', ...prices],
  details: ['additional_info', ...stock],
};
/**
 * Differs from standard only in the details, where short_name comes before additional_info.
 */
const phoneCreate: Columns = { main: standard.main, details: ['short_name', 'additional_info', ...stock] };

function columnsFor(mode: EditorMode): Columns {
  // Creating on the Windows client gets the standard layout too, so the two create layouts are
  // left to other hosts.
  if (mode !== 'create' || isWindowsProductClient()) return standard;
  return isAndroidInquiryClient() ? phoneCreate : desktopCreate;
}

function cell(name: string): Element | null {
  return $(name.startsWith('#') ? name : `#posProductEditForm [data-pos-field="${name}"]`);
}

function gather(container: string, names: readonly string[]): void {
  // A name without a cell on the page is skipped. Cells that aren't listed stay where they are,
  // ahead of the appended ones.
  $(container)?.append(...names.map(cell).filter((element) => element !== null));
}

export function arrangePosEditorFields(mode: EditorMode = 'edit'): void {
  for (const [row, names] of Object.entries(groups)) gather(`#${row}`, names);
  const { main, details } = columnsFor(mode);
  gather('#posEditorMainFields', main);
  gather('#posEditorAdvancedFields', details);
  // The summary is in none of the lists, so the appended rows would leave it behind; it is put
  // back right below the sale row.
  const promotions = $('#posEditorPromotionSummary');
  if (promotions) $('#posEditorSaleRow')?.after(promotions);
}
