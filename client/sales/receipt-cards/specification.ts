/** "500ml", "1 KG": a unit that stands there already isn't said twice. */
export function specificationWithUnit(specification: unknown, unit: unknown): string {
  const text = String(specification ?? '').trim();
  if (!text) return '';
  const shown = (window.VarnoStoredDecimal?.(text) || text).trim();
  const own = String(unit ?? '').trim();
  return shown.toLowerCase().includes(own.toLowerCase()) ? shown : `${shown}${own}`;
}
