/*
 * Turns amounts in hundredths and instants into the text shown on the page, with one number format
 * kept per currency.
 */
import { buenosAiresTime } from '../../ui/dates/buenos-aires-time';
import { mpConsole } from './state';

export const none = '—';

/** Making a format takes far longer than using it. */
const formats = new Map<string, Intl.NumberFormat>();

export function formatOf(currency: string): Intl.NumberFormat {
  let format = formats.get(currency);
  if (!format) {
    // A text like "PESOS" would make `Intl.NumberFormat` throw, so it gets a plain number without
    // a currency sign.
    const isCode = /^[A-Z]{3}$/.test(currency);
    format = new Intl.NumberFormat('es-AR', {
      ...(isCode ? { style: 'currency', currency } : {}),
      minimumFractionDigits: 2,
      maximumFractionDigits: 2,
      useGrouping: 'always',
    });
    formats.set(currency, format);
  }
  return format;
}

/** "$ 1.234,50" for 123450 hundredths. */
export function minorMoney(minor: number | null | undefined, currency = mpConsole.currency): string {
  return formatOf(currency).format((minor ?? 0) / 100);
}

/** "03-07 14:05:09", by the shop's clock. */
export function paymentTime(instant: string | null | undefined): string {
  // '' gives an invalid date and so the dash, whereas `new Date(null)` would be a moment in 1970.
  const time = new Date(instant ?? '');
  return Number.isNaN(time.getTime()) ? none : buenosAiresTime(time).slice(5).replace('T', ' ');
}
