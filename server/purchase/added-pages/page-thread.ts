/*
 * Runs in a worker thread: takes one order from workerData, reads its pages in turn and posts the
 * offers to the parent in portions, with the outcome as the last message.
 */
import { parentPort, workerData } from 'node:worker_threads';
import type { RunOutcome, SupplierOffer } from '../runs/runs';
import type { PageRule } from './page-rule';
import { readPages } from './read-pages';

export interface PageOrder {
  url: string;
  rule: PageRule;
  localOrigin: string;
}

export type PageMessage = { offers: SupplierOffer[] } | { outcome: RunOutcome };

const portion = 300;
const tell = (message: PageMessage): void => parentPort?.postMessage(message);

const { url, rule, localOrigin }: PageOrder = workerData.data;
const pages = readPages(url, rule, localOrigin);
// The outcome is the generator's return value, which a for await loop would drop, so next() is
// called by hand.
for (;;) {
  const page = await pages.next();
  if (page.done) {
    tell({ outcome: page.value });
    break;
  }
  // 700 offers go out as 300, 300 and 100.
  for (let start = 0; start < page.value.length; start += portion)
    tell({ offers: page.value.slice(start, start + portion) });
}
