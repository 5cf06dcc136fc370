import { mostProductsAtOnce } from '../../../contract/inquiry';
import type { SalesDetailLine } from '../../../contract/sales';
import { holdCurrent } from '../../core/current';
import { isOfToday, salesDetailValue } from '../detail-fields/fields';
import { detailExtras } from '../detail-fields/kept';
import { isManual } from '../receipt-cards/card';
import { lacksNameOrMeasure, nameOf, specificationOf } from './line-texts';
import { detailsGuard, shown, shownLines } from './shown';

/** The products of the shown lines, asked for only where a card shows something of them that the line doesn't say. */

function wantedBarcodes(): string[] {
  const showsProduct = detailExtras().fields.some((field) => field.visible && isOfToday(field));
  const lines = shownLines().filter((line) => !isManual(line) && (showsProduct || lacksNameOrMeasure(line)));
  const barcodes = new Set(lines.map(({ barcode }) => String(barcode ?? '')).filter(Boolean));
  return [...barcodes].filter((barcode) => !shown.products.has(barcode));
}

let running: { readonly key: string; readonly promise: Promise<void> } | null = null;

/** Once for what is shown now; `fit` runs when the cards have their new texts. */
export function lookUpProducts(list: HTMLElement, fit: () => void): Promise<void> {
  const key = `${shown.generation}|${detailsGuard()}`;
  if (running?.key === key) return running.promise;
  const own = { key, promise: readProducts(list, fit) };
  running = own;
  void own.promise.finally(() => {
    if (running === own) running = null;
  });
  return own.promise;
}

async function readProducts(list: HTMLElement, fit: () => void): Promise<void> {
  const control = window.VarnoSalesDetailsControl;
  const barcodes = wantedBarcodes();
  if (!control || barcodes.length === 0) return;
  const isShown = holdCurrent(() => shown.generation);
  const isSameAccess = holdCurrent(detailsGuard);
  for (let start = 0; start < barcodes.length; start += mostProductsAtOnce) {
    const batch = barcodes.slice(start, start + mostProductsAtOnce);
    // What fails is asked for again with the next list; until then the cards say what they know.
    const reply = await control.readProducts(batch).catch(() => null);
    if (!isShown()) return;
    // A page that has just opened finds its way to the shop while it reads.
    if (!isSameAccess()) return readProducts(list, fit);
    if (!reply) continue;
    for (const barcode of batch) {
      shown.products.set(barcode, reply.items.find((product) => String(product.barcode) === barcode) ?? null);
    }
  }
  for (const line of shownLines()) refresh(list, line);
  requestAnimationFrame(fit);
}

function refresh(list: HTMLElement, line: SalesDetailLine): void {
  const card = list.querySelector(`[data-detail-record="${CSS.escape(String(line.record_id))}"]`);
  const name = card?.querySelector<HTMLElement>('.detail-product-name');
  if (!card || !name) return;
  const texts = nameOf(line);
  name.textContent = texts.name;
  name.title = texts.note;
  card.querySelector('.detail-specification')?.replaceChildren(`规格：${specificationOf(line)}`);
  for (const cell of card.querySelectorAll<HTMLElement>('[data-detail-extra]')) {
    cell.textContent = salesDetailValue(line, cell.dataset.detailExtra ?? '').text;
  }
}
