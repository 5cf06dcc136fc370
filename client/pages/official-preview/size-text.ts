const megabyte = 1024 * 1024;

/** Of a package: large ones without a decimal. */
export function sizeText(bytes: number): string {
  if (!bytes) return '—';
  return `${(bytes / megabyte).toFixed(bytes > 100 * megabyte ? 0 : 1)} MB`;
}
