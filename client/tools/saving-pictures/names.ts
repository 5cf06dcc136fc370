let operations = 0;

/** Each try at saving has its own, so that a late answer to an earlier one is known for what it is. */
export function newOperationId(): string {
  operations += 1;
  return `calculator-${Date.now()}-${operations}`;
}

/** Of all pages of one export; file names hold neither ":" nor a second ".". */
export const exportName = (time: Date): string => `calculator-${time.toISOString().replace(/[:.]/g, '-')}`;

/** As long as the last page's, so that a folder shows the pages in their order. */
export function pageFileName(name: string, index: number, count: number): string {
  const length = Math.max(2, String(count).length);
  const padded = (number: number): string => String(number).padStart(length, '0');
  return `${name}-${padded(index + 1)}-${padded(count)}.jpeg`;
}

/** Galleries show the newest first: each page is a second older than the one before it. */
export const galleryTimeOf = (exportTime: number, index: number): number =>
  Math.floor(exportTime / 1000) * 1000 - index * 1000;
