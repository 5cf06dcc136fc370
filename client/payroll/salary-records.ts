import type { SalaryIndexKey, SalaryIndexSnapshot, SalaryScheme } from '../../contract/payroll';
import type { Day, Month } from '../../contract/values';

/** An official figure that a wage is reckoned with. */
export interface SalaryIndexPoint {
  /** Of a monthly series. */
  readonly period: Month | null;
  /** Of the daily one. */
  readonly date: Day | null;
  readonly index: number;
  readonly publicationDate: Day | null;
  readonly sourceUrl: string;
  /** How it was chosen. */
  readonly selectionOrigin?: SalaryIndexSnapshot['selection_origin'];
}

/** One for each series of a scheme. */
export type SalaryPoints = Readonly<Partial<Record<SalaryIndexKey, SalaryIndexPoint>>>;

/** What a wage becomes. Amounts are never rounded before they are shown. */
export interface SalarySchemeResult {
  readonly scheme: SalaryScheme;
  /** 1 when nothing changes. */
  readonly factor: number;
  readonly basicAmount: number;
  readonly presentismoPercent: number;
  readonly presentismoAmount: number;
  /** Both together. */
  readonly amount: number;
  readonly previous: SalaryPoints;
  readonly current: SalaryPoints;
  readonly previousReference: string;
  readonly currentReference: string;
  /** Nothing newer has been published since the last adjustment. */
  readonly noNewReferencePeriod: boolean;
}

/** Null for a scheme that can't be reckoned. */
export type SalaryResults = Partial<Record<SalaryScheme, SalarySchemeResult | null>>;
