import { $ } from '../../core/dom';
import { hasPhoneShell, isAndroidApp } from '../../core/host/mode';
import { readJson, writeJson } from '../../core/storage';
import type { PurchaseResultsSort } from '../services';
import type { TableHost } from './columns';
import { defaults, isOutdated, loadPreferences, type PurchaseTableSettings } from './settings';

/** What the table shows now, for all that dress and change it. Settings are replaced as a whole. */
interface Current {
  settings: PurchaseTableSettings;
  /** By which head the rows were put in order. */
  sort: PurchaseResultsSort | null;
}

export const current: Current = { settings: defaults(), sort: null };

export const tableHost = (): TableHost => (isAndroidApp() || hasPhoneShell() ? 'phone' : 'desktop');

const storageKeys: Readonly<Record<TableHost, string>> = {
  phone: 'varno.purchase-analysis-table.android.v1',
  desktop: 'varno.purchase-analysis-table.desktop.v1',
};

/** Answers whether the device has kept them. */
export const keepSettings = (settings: PurchaseTableSettings): boolean => writeJson(storageKeys[tableHost()], settings);

export function readSettings(): void {
  const stored = readJson(storageKeys[tableHost()]);
  current.settings = loadPreferences(stored, tableHost());
  if (isOutdated(stored, current.settings)) keepSettings(current.settings);
}

export const resultsTable = (): HTMLTableElement | null => $('#resultsBody')?.closest('table') ?? null;

/** Empty for nothing to say. */
export function say(text: string): void {
  const line = $('.pa-table-message');
  if (line) line.textContent = text;
}
