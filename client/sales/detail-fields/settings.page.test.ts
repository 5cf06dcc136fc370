/*
 * Works the settings dialog in a page with the real storage and checks that ticks and order reach
 * the kept choice by saving alone. Before each test the markup is rebuilt and the dialog opened
 * under a fresh scope, so a test starts with a draft of the defaults.
 */
import { beforeEach, expect, test } from 'vitest';
import '../../ui/look/base.css';
import { element } from '../../ui/page-under-test';
import type { SalesDetailsControl } from '../published';
import { detailExtras } from './kept';
import { openDetailSettings, saveDetailSettings, startDetailSettings } from './settings';

/**
 * The stub below reads this at each call, so assigning it in the middle of a test switches the
 * shop.
 */
let scope = '1|7';
const tick = (key: string): HTMLInputElement => element<HTMLInputElement>(`[data-extra-check="${key}"]`);
const visible = (): string[] => detailExtras().fields.flatMap((field) => (field.visible ? [field.key] : []));

beforeEach(() => {
  localStorage.clear();
  // Clearing the storage isn't enough: the last choice also stays in memory under its scope, and a
  // new scope keeps it from being used again.
  scope = `1|${crypto.randomUUID()}`;
  window.VarnoSalesDetailsControl = { scope: () => scope } as SalesDetailsControl;
  document.body.innerHTML = `<div id="salesDetailsSearchMethodRows"></div><div id="salesDetailsColumnSettingsRows"></div>
    <button id="resetSalesDetailsTableSettings"></button>`;
  startDetailSettings();
  openDetailSettings();
});

test('ticks and order are kept for each shop, once they are saved', () => {
  tick('unit').click();
  tick('stock').click();
  // Moving the row stands for dragging it, since saving reads the order from the document.
  element('#salesDetailsColumnSettingsRows').prepend(element('[data-extra-key="stock"]'));
  element('#salesDetailsSearchMethodRows').prepend(element('[data-search-key="supplier"]'));
  expect(visible()).toEqual([]);
  saveDetailSettings();
  expect([visible(), detailExtras().searchMethods[0]?.key]).toEqual([['stock', 'unit'], 'supplier']);

  const first = scope;
  scope = 'other';
  expect(visible()).toEqual([]);
  // The dialog was opened under the first scope, so this save is refused before anything is
  // written.
  expect(saveDetailSettings).toThrow('已切换');
  scope = first;
  expect(visible()).toEqual(['stock', 'unit']);
});

test('the first arrangement comes back only when it is saved', () => {
  tick('unit').click();
  saveDetailSettings();
  element('#resetSalesDetailsTableSettings').click();
  // The reset redraws the rows, while the kept choice still has 'unit'.
  expect([tick('unit').checked, visible()]).toEqual([false, ['unit']]);
  saveDetailSettings();
  expect(visible()).toEqual([]);
});
