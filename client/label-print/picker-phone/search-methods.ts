import { type ChosenSearchMethods, chosenSearchMethods } from '../../ui/settings/search-methods';

/** The ways to search that have a key below the phone's search box. */

const methods = ['keyword', 'barcode', 'scan', 'internal', 'similar', 'category', 'supplier'] as const;
export type LabelSearchMethod = (typeof methods)[number];
export type LabelSearchMethods = ChosenSearchMethods<LabelSearchMethod>;

export const normalizeLabelSearchMethods = (stored: unknown): LabelSearchMethods =>
  chosenSearchMethods(methods, stored);
