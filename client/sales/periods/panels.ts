/*
 * Reads and writes the inputs of the sales reports by ids built from a prefix and a field name. An
 * input that the page lacks reads as empty text and is skipped on writing, so reports with
 * different fields can share these helpers. No copy of a value is kept here.
 */
import { $ } from '../../core/dom';

/** The reports that are asked by date. Their inputs' ids begin with these names. */
export type SalesPrefix = 'salesDocuments' | 'salesDetails' | 'salesCategories';

export const salesPrefixes: readonly SalesPrefix[] = ['salesDocuments', 'salesDetails', 'salesCategories'];

export const isSalesPrefix = (name: string | undefined): name is SalesPrefix =>
  salesPrefixes.some((prefix) => prefix === name);

type SalesField = HTMLInputElement | HTMLSelectElement;

/** "Start" of the receipts is #salesDocumentsStart. */
export const salesField = <Field extends SalesField = HTMLInputElement>(
  prefix: SalesPrefix,
  name: string,
): Field | null => $<Field>(`#${prefix}${name}`);

/**
 * Empty text can mean a missing field, an unset one or mere spaces; the caller can't tell which.
 */
export const salesValue = (prefix: SalesPrefix, name: string): string => salesField(prefix, name)?.value.trim() ?? '';

export function writeSalesDates(prefix: SalesPrefix, { start, end }: { start: string; end: string }): void {
  for (const [name, day] of [
    ['Start', start],
    ['End', end],
  ] as const) {
    const input = salesField(prefix, name);
    // Setting a value by script fires no input or change event, so the caller has to refresh what
    // depends on the days.
    if (input) input.value = day;
  }
}

/**
 * A report without such a panel counts as closed.
 */
export function isCustomRangeOpen(prefix: SalesPrefix): boolean {
  const panel = $(`#${prefix}CustomRange`);
  return panel !== null && !panel.classList.contains('hidden');
}
