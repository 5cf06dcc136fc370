/** By the column that each belongs to. */
export const cellsOf = (row: HTMLTableRowElement): Map<string | undefined, HTMLTableCellElement> =>
  new Map([...row.cells].map((cell) => [cell.dataset.purchaseColumn, cell]));

/** The cell that holds the focus stays where it is, or it would lose it: the others go round it. */
export function putInOrder(row: HTMLTableRowElement, cells: readonly HTMLTableCellElement[]): void {
  if (cells.every((cell, index) => row.cells[index] === cell)) return;
  const { activeElement } = document;
  const still = row.contains(activeElement) ? cells.findIndex((cell) => cell.contains(activeElement)) : 0;
  cells[still]?.before(...cells.slice(0, still));
  cells[still]?.after(...cells.slice(still + 1));
}
