import type { PosProduct } from '../../../contract/editor';
import type { SalesDetailLine, SalesDetails } from '../../../contract/sales';

/** What the cards show now, and what is known of its products. */
export const shown = {
  details: null as SalesDetails | null,
  isReceipt: false,
  /** Raised by whatever is drawn: what was asked for before is dropped. */
  generation: 0,
  /** By barcode; null once nobody knew it. */
  products: new Map<string, PosProduct | null>(),
  /** The next details are those that the products were read for. */
  keepsProducts: false,
  /** The registers' names by their codes. */
  registers: new Map<string, string>(),
};

export const detailsGuard = (): string => window.VarnoSalesDetailsControl?.guard() ?? '';

/** The lines with what their products are like today. */
export const shownLines = (): SalesDetailLine[] =>
  (shown.details?.items ?? []).map((line) => ({
    ...line,
    current_product: shown.products.get(String(line.barcode)) ?? line.current_product,
  }));
