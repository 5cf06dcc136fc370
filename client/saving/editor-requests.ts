import { editorPaths, productParts } from '../../contract/editor';
import type { DetailsScope } from './drafts/services';

/** Where a change that the phone kept is checked and sent. Some ways to the database carry only stock and product. */

export const productPath = (barcode: string): string => editorPaths.product + encodeURIComponent(barcode);

export function editorDetailsPath(barcode: string, scope: DetailsScope): string {
  const query = scope === 'full' ? '?scope=full' : '?scope=inventory&include_price_history=false';
  return productPath(barcode) + productParts.editorDetails + query;
}

export function editorSavePath(barcode: string, scope: DetailsScope): string {
  return productPath(barcode) + productParts.editorSave + (scope === 'inventory' ? '?scope=inventory' : '');
}
