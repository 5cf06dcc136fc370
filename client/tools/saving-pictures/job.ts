import type { CalculatorExportPage } from '../services';

/** The pictures of one table, from the key's press until their preview is closed. */
export interface ExportJob {
  /** Of the export, then of the latest try at saving: whoever answers to another one is late. */
  id: string;
  readonly time: Date;
  pages: readonly CalculatorExportPage[];
  /** Which pages the phone has in its gallery. */
  readonly saved: Set<number>;
  /** The page that waits for its answer. */
  savingPage: number | null;
  isSavingAll: boolean;
}

export const isBusy = ({ savingPage, isSavingAll }: ExportJob): boolean => savingPage !== null || isSavingAll;

export const nextUnsaved = ({ pages, saved }: ExportJob): number | undefined =>
  [...pages.keys()].find((index) => !saved.has(index));
