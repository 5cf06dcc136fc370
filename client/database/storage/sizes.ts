const units = [
  [1024 ** 3, 'GB'],
  [1024 ** 2, 'MB'],
  [1024, 'KB'],
] as const;

/** "1.00 KB", as the systems of phones and computers write it. */
export function formatStorageBytes(value: unknown): string {
  const bytes = Number(value) || 0;
  const unit = units.find(([size]) => bytes >= size);
  return unit ? `${(bytes / unit[0]).toFixed(2)} ${unit[1]}` : `${Math.round(bytes)} B`;
}
