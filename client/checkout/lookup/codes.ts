import type { CheckoutCatalogProduct } from '../../../contract/checkout';
import type { ScaleLabelCode } from '../../tools/services';
import { checkout } from '../state';

/** Under which codes a product may stand in the catalogue. */

const mostDigits = 15;

export const isOutageBarcode = (text: string): boolean => new RegExp(`^\\d{1,${mostDigits}}$`).test(text);

export const scaleBarcodeDetails = (code: string): ScaleLabelCode | null =>
  window.VarnoScaleBarcode?.parse255NoDecimal(code) ?? null;

interface LookupCandidates {
  scale: ScaleLabelCode | null;
  /** The first that the shop has is the product. */
  barcodes: string[];
}

/** A product that the shop keeps under the whole code goes before what a scale's label would say. */
export function barcodeLookupCandidates(digits: string): LookupCandidates {
  const short = digits.replace(/^0+/, '');
  const scale = scaleBarcodeDetails(digits) ?? scaleBarcodeDetails(short);
  const barcodes = new Set([digits, short, scale?.product_barcode ?? '']);
  barcodes.delete('');
  return { scale, barcodes: [...barcodes] };
}

export function findCatalogProduct({ barcodes }: LookupCandidates): {
  barcode: string;
  product: CheckoutCatalogProduct | undefined;
} {
  const barcode = barcodes.find((code) => checkout.products.has(code)) ?? '';
  return { barcode, product: checkout.products.get(barcode) };
}
