import type { InquiryRow } from '../../../contract/inquiry';
import { html, type Markup } from '../../core/dom';
import { isAndroidInquiryClient, isAndroidOfflineProductLookup } from '../../core/host/mode';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { currentTablePreferences, visibleColumnCount } from '../columns/preferences-store';
import { inquiryCellReader } from '../columns/supplier-columns';
import { selectedRowId } from '../columns/table';
import type { InquiryTablePreferences } from '../services';
import { inquiryMarketCells } from './cells';
import type { RowSettings } from './contents';

/** The markup of the product table's rows: products, and the room of those that aren't drawn. */

/** For one redraw: whether rows can be opened or chosen is asked once. Who may not change a product opens it to read. */
export function rowSettings(): RowSettings {
  const canChange = services.canUseSelectedDatabaseWrite();
  return {
    preferences: currentTablePreferences(),
    read: inquiryCellReader(),
    canOpen: canChange || services.canUseSelectedDatabaseRead(),
    isBatch: state.batchRetailEditMode && canChange,
    isComplete: false,
    isPhone: isAndroidInquiryClient(),
  };
}

/** Makes the rows of one redraw. */
export function productRows(settings: RowSettings): (row: InquiryRow) => Markup {
  const { canOpen, isBatch } = settings;
  const cellsOf = inquiryMarketCells(settings);
  const isOpened = canOpen && !isBatch;
  const isFromCopy = isAndroidOfflineProductLookup();
  return (read) => {
    const waiting = services.withWaitingEdit(read);
    const row = waiting ?? read;
    const barcode = String(row.barcode ?? '');
    const isChosen = isBatch ? state.batchSelectedBarcodes.has(barcode) : barcode === state.marketSelectedBarcode;
    const marked = isBatch ? 'batch-retail-selected' : 'is-keyboard-selected';
    const name = [isChosen && marked, isOpened && 'editable-market-row', isBatch && 'batch-retail-row'];
    return html`<tr class="${name.filter(Boolean).join(' ')}" data-market-row data-inquiry-paired data-barcode="${barcode}"
      aria-selected="${String(isChosen)}"${isChosen && !isBatch && html` id="${selectedRowId}"`}${isOpened && html` data-open-product="${barcode}"`}${
        isFromCopy && html` data-offline-product="${barcode}"`
      }>${cellsOf(row, isChosen, waiting !== null)}</tr>`;
  };
}

export function marketRowHtml(
  row: InquiryRow,
  preferences: InquiryTablePreferences,
  canOpen: boolean,
  isBatch: boolean,
): string {
  const isPhone = isAndroidInquiryClient();
  const settings = { preferences, read: inquiryCellReader(), canOpen, isBatch, isComplete: true, isPhone };
  return productRows(settings)(row).text;
}

interface WideRow {
  readonly name: string;
  readonly cellStyle?: string;
  readonly style?: string;
}

/** One cell over the whole width of the table. */
export function wideRow(content: Markup | string, { name, cellStyle, style }: WideRow): Markup {
  return html`<tr class="${name}"${style && html` style="${style}"`}><td colspan="${visibleColumnCount(
    currentTablePreferences(),
  )}"${cellStyle && html` style="${cellStyle}"`}>${content}</td></tr>`;
}

/** Stands for rows that aren't drawn; nothing where there are none. */
export function spacerRow(height: number): Markup[] {
  if (height <= 0) return [];
  return [wideRow('', { name: 'market-virtual-spacer', cellStyle: `--market-virtual-space:${height}px` })];
}

/** The same among the phone's cards, whose heights are known only once they are drawn. */
export function cardSpacerRow(place: 'top' | 'bottom', height: number): Markup {
  return wideRow('', { name: `android-market-virtual-spacer is-${place}`, style: `height:${height}px` });
}
