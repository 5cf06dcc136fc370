import { isNativeApp } from '../../core/host/mode';
import { buenosAiresTime } from '../../ui/dates/buenos-aires-time';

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

/** "09/03/2026 18:30", on the shop's clock; a number counts seconds since 1970. */
export function formatScaleTime(time: string | number | null | undefined): string {
  const moment = new Date(typeof time === 'number' ? time * 1000 : (time ?? ''));
  if (!time || Number.isNaN(moment.getTime())) return '—';
  const [, year, month, day, clock] = /^(\d+)-(\d+)-(\d+)T(\d+:\d+)/.exec(buenosAiresTime(moment)) ?? [];
  return `${day}/${month}/${year} ${clock}`;
}
