import { isNativeApp } from '../../core/host/mode';
import { displayInquiryUpdateDate } from '../../ui/dates/shown-date';

const pesos = (minimumFractionDigits: number) =>
  new Intl.NumberFormat('es-AR', {
    style: 'currency',
    currency: 'ARS',
    useGrouping: 'always',
    minimumFractionDigits,
    maximumFractionDigits: 2,
  });
const asNeeded = pesos(0);
const withCents = pesos(2);

/** "$ 1.250": the scale prints whole pesos. Cents, where there are any, are written out in our own programs. */
export function formatMinor(minor: number): string {
  const format = isNativeApp() && minor % 100 !== 0 ? withCents : asNeeded;
  return format.format(minor / 100);
}

/** As everywhere, on the shop's clock; a number counts seconds since 1970. */
export function formatScaleTime(time: string | number | null | undefined): string {
  const moment = new Date(typeof time === 'number' ? time * 1000 : (time ?? ''));
  return !time || Number.isNaN(moment.getTime()) ? '—' : displayInquiryUpdateDate(moment.toISOString());
}
