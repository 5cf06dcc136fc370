/*
 * Turns a payment's store and till into labelled facts, one for each, even when nothing is known
 * of them.
 */
import type { MPPaymentDetail } from '../../../contract/payment-notices';
import { cleanText } from '../console-state/clean-text';
import type { Field } from './counterparty';

type PlaceKind = 'store' | 'pos';

const placeLabels: Readonly<Record<PlaceKind, string>> = { store: '门店', pos: '收银机' };

/** The shop's name for the place, or else the provider's number. */
export function placeText(payment: Partial<MPPaymentDetail>, kind: PlaceKind): string {
  const name = cleanText(payment[`${kind}_name`]);
  const id = cleanText(payment[`${kind}_id`]);
  // A name equal to the id tells nothing new: name "12" with id "12" gives "门店（编号 12）" for a
  // store.
  if (name && name !== id) return name;
  return id ? `${placeLabels[kind]}（编号 ${id}）` : '未提供';
}

export const placeFacts = (payment: Partial<MPPaymentDetail>): Field[] =>
  (['store', 'pos'] as const).map((kind) => [placeLabels[kind], placeText(payment, kind)]);
