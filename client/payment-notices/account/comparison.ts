import type { MPPaymentRecord } from '../../../contract/payment-notices';
import type { SalesDocument } from '../../../contract/sales';

/** A payment, and what the till may have sold for it. */
export interface ReconcileEntry {
  readonly receipt: MPPaymentRecord;
  /** The one sales document that the payment itself names. */
  readonly candidate: SalesDocument | null;
  /** How many documents could belong to it, the named one included. */
  readonly possible: number;
}

const closeMs = 5 * 60_000;

export const documentKey = ({ receipt_no, id }: SalesDocument): string => String(receipt_no || id || '');

/** Documents tell the time by the shop's clock, unless they say otherwise. */
function soldAt({ sold_at }: SalesDocument): number {
  const hasZone = /(?:z|[+-]\d\d:\d\d)$/i.test(sold_at);
  return Date.parse(hasZone ? sold_at : `${sold_at.replace(' ', 'T')}-03:00`);
}

/** Thousands of payments meet thousands of documents: nobody looks through all of them for each. */
function groupBy<Key>(documents: readonly SalesDocument[], keyOf: (document: SalesDocument) => Key) {
  const groups = new Map<Key, SalesDocument[]>();
  for (const document of documents) {
    const group = groups.get(keyOf(document));
    if (group) group.push(document);
    else groups.set(keyOf(document), [document]);
  }
  return groups;
}

/** Proposals for each payment that came in. A document that a payment names is no proposal for those after it. */
export function matchDocuments(
  records: readonly MPPaymentRecord[],
  documents: readonly SalesDocument[],
): ReconcileEntry[] {
  const byKey = groupBy(documents, documentKey);
  const byAmount = groupBy(documents, ({ sale_amount }) => Math.round(sale_amount * 100));
  const used = new Set<string>();

  const isClose = (document: SalesDocument, { timestamp }: MPPaymentRecord): boolean =>
    Math.abs(soldAt(document) - Date.parse(timestamp)) <= closeMs;

  return records
    .filter(({ status, direction }) => status === 'approved' && direction !== 'expense')
    .map((receipt) => {
      const { external_reference: reference, currency, amount_minor } = receipt;
      const named = reference && !used.has(reference) ? (byKey.get(reference) ?? []) : [];
      const ofAmount = currency === 'ARS' ? (byAmount.get(amount_minor) ?? []) : [];
      const close = ofAmount.filter(
        (document) => !named.includes(document) && !used.has(documentKey(document)) && isClose(document, receipt),
      );
      const candidate = named.length === 1 ? (named[0] ?? null) : null;
      if (candidate) used.add(reference);
      return { receipt, candidate, possible: named.length + close.length };
    });
}
