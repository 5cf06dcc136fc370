import { isNativeApp } from '../../core/host/mode';
import { money, wholeMoney } from '../../ui/numbers/amounts';

/** "$ 1.235"; our own programs show the cents as well, where there are any. */
export function dolarMoney(value: unknown): string {
  const amount = value === null || value === '' ? Number.NaN : Number(value);
  if (!Number.isFinite(amount)) return '—';
  const hasCents = Math.round(amount * 100) % 100 !== 0;
  return isNativeApp() && hasCents ? money(amount) : wholeMoney(amount);
}
