/** Amounts as people read them here: a point between the thousands, a comma before the decimals. */

const none = '—';

const argentine = (options: Intl.NumberFormatOptions): Intl.NumberFormat =>
  new Intl.NumberFormat('es-AR', { useGrouping: 'always', signDisplay: 'negative', ...options });

const pesos = argentine({ style: 'currency', currency: 'ARS' });
const wholePesos = argentine({ style: 'currency', currency: 'ARS', maximumFractionDigits: 0 });

const isMissing = (value: unknown): value is null | undefined => value === null || value === undefined;

/** "$ 1.234,50" */
export function money(value: unknown): string {
  return isMissing(value) ? none : pesos.format(Number(value));
}

/** "$ 1.235", where there is no room for cents. */
export function wholeMoney(value: unknown): string {
  return isMissing(value) ? none : wholePesos.format(Number(value));
}

/** How many there are of something that comes in ones: "5.000". */
export function count(number: number): string {
  return quantity(number, { atMost: 0 });
}

/** Making a format takes far longer than using it. */
const quantities = new Map<number, Intl.NumberFormat>();

/** What is weighed, measured or reckoned: "1.234,5", with as many decimals as it has within these limits. */
export function quantity(number: number, { atLeast = 0, atMost = 3 } = {}): string {
  const key = atLeast * 100 + atMost;
  let format = quantities.get(key);
  if (!format) {
    format = argentine({ minimumFractionDigits: atLeast, maximumFractionDigits: atMost });
    quantities.set(key, format);
  }
  return format.format(number);
}

/** A percentage: 12.5 is "12,5%". */
export function percentage(number: number): string {
  return `${quantity(number, { atMost: 2 })}%`;
}

/** A fraction as a percentage to be compared with others: 0.125 is "12.50%". */
export function percent(fraction: number | null | undefined): string {
  return isMissing(fraction) ? none : `${(fraction * 100).toFixed(2)}%`;
}

/** Points between groups of three digits, counted from the right. */
export function groupThousands(digits: string): string {
  return digits.replace(/\B(?=(\d{3})+$)/g, '.');
}
