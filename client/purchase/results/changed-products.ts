import { databaseChangeEvent } from '../../core/host/change-stream';
import { isRecord } from '../../core/json-record';
import { isPanelShown } from '../../core/navigation/shown-area';
import { errorStatus } from '../../core/requests/error';
import { readProducts } from './loading';

/** Products that are changed meanwhile, here or at another device, get their new figures; the list stays where it is. */

/** A list of new prices changes thousands at once. */
const mostAtOnce = 500;
const retryMs = 10_000;

const changed = new Set<string>();
let isReading = false;

async function readChanged(): Promise<void> {
  if (isReading) return;
  isReading = true;
  while (changed.size > 0 && isPanelShown('results')) {
    const barcodes = new Set([...changed].slice(0, mostAtOnce));
    for (const barcode of barcodes) changed.delete(barcode);
    try {
      await readProducts(barcodes);
    } catch (error) {
      // The figures from before stay until the shop answers again.
      if (errorStatus(error) > 0) continue;
      for (const barcode of barcodes) changed.add(barcode);
      setTimeout(() => void readChanged(), retryMs);
      break;
    }
  }
  isReading = false;
}

export function followChangedProducts(): void {
  document.addEventListener(databaseChangeEvent, (event) => {
    const detail: unknown = event instanceof CustomEvent ? event.detail : null;
    const barcode = isRecord(detail) ? String(detail.barcode ?? '') : '';
    if (!barcode || !isPanelShown('results')) return;
    changed.add(barcode);
    void readChanged();
  });
}
