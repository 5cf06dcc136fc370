/*
 * Adds up the bank deposits typed for each platform and fills these inputs from a stored month. A
 * month that has only a total keeps it in the form's dataset, where it takes precedence over the
 * sum of the inputs until it is dropped. The total on the page is worked out anew from the dataset
 * and the inputs each time it is drawn.
 */
import type { TaxInbound } from '../../../contract/sales';
import { $, setOptionalTextContent } from '../../core/dom';
import { services } from '../../core/services';
import { taxInputAmount } from './amount-inputs';
import { dolarMoney } from './amounts';

/** What reached the bank in a month, by platform. Older entries know only its total. */

export const taxBankFields = {
  mercado_pago: 'monthlyMercadoPago',
  cuenta_dni: 'monthlyCuentaDni',
  other_platform: 'monthlyOtherPlatform',
} as const;

type Platform = keyof typeof taxBankFields;
const platforms = Object.keys(taxBankFields) as Platform[];

const taxBankInput = (platform: Platform): HTMLInputElement | null =>
  $<HTMLInputElement>(`#${taxBankFields[platform]}`);

interface TaxBankAmounts {
  /** Null where the input holds no amount. */
  readonly parts: Readonly<Record<Platform, number | null>>;
  /**
   * Null as soon as one part is, or when the sum exceeds `mostCents`.
   */
  readonly total: number | null;
}

const mostCents = 99_999_999_999_999;
/**
 * Whole cents add up exactly: 0.1 and 0.2 become 10 and 20, and their sum 0.3 instead of
 * 0.30000000000000004.
 */
const centsOf = (pesos: number): number => Math.round((pesos + Number.EPSILON) * 100);

export function taxBankAmounts(): TaxBankAmounts {
  const amountOf = (platform: Platform): number | null => taxInputAmount(taxBankInput(platform));
  const parts = {
    mercado_pago: amountOf('mercado_pago'),
    cuenta_dni: amountOf('cuenta_dni'),
    other_platform: amountOf('other_platform'),
  };
  let cents = 0;
  for (const part of Object.values(parts)) {
    if (part === null) return { parts, total: null };
    cents += centsOf(part);
  }
  // Each input has its own upper limit, yet three of them together can still pass it.
  return { parts, total: cents <= mostCents ? cents / 100 : null };
}

const form = (): HTMLFormElement | null => $<HTMLFormElement>('#arcaInboundForm');

/** What was saved as one total, as long as nobody has typed a platform's own amount. */
export function legacyBankTotal(): number | null {
  const total = form()?.dataset.legacyBankTotal;
  return total === undefined ? null : Number(total);
}

export function dropLegacyBankTotal(): void {
  delete form()?.dataset.legacyBankTotal;
}

/**
 * Call it after the dataset or an input has changed; without a valid total it shows a dash.
 */
export function renderTaxBankTotal(): void {
  setOptionalTextContent('monthlyBankDepositTotal', dolarMoney(legacyBankTotal() ?? taxBankAmounts().total));
}

export function renderTaxBankInputs(inbound: TaxInbound | null): void {
  // A missing platform counts like null, but a stored 0 is an amount of its own and makes the
  // month no legacy one.
  const isLegacy = inbound !== null && platforms.every((platform) => (inbound[platform] ?? null) === null);
  const stored = isLegacy ? (inbound.bank_deposit_total ?? 0) : 0;
  // The form outlives the month shown, so the former month's total has to go before this one's is
  // set.
  dropLegacyBankTotal();
  if (stored > 0) form()?.setAttribute('data-legacy-bank-total', String(stored));
  // In a legacy month the inputs show 0 while the total still shows what was stored, say 5000.
  for (const platform of platforms) services.setPosMoneyField(taxBankInput(platform), inbound?.[platform] ?? 0);
  const note = $('#taxBankLegacyNote');
  if (note) {
    note.textContent = stored > 0 ? `以前保存的是入账总额 ${dolarMoney(stored)}；填写各平台金额后，改用三项合计。` : '';
    note.hidden = stored <= 0;
  }
  renderTaxBankTotal();
}
