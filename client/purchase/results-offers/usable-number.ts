/** Figures arrive as numbers or as texts, or not at all; null for everything that is no number. */
export function usableNumber(value: unknown): number | null {
  if (typeof value !== 'number' && (typeof value !== 'string' || !value.trim())) return null;
  const number = Number(value);
  return Number.isFinite(number) ? number : null;
}
