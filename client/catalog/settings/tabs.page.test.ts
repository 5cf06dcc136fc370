/*
 * Runs startTabs against the real settings markup, with services and the supplier directory
 * replaced by fakes. The tests share one document: the second builds on the markup and listeners
 * that the first has set up, so it can't run alone or before it.
 */
import { expect, test, vi } from 'vitest';
import { provide } from '../../core/services';
import type { SupplierDirectory } from '../../purchase/services';
import { element } from '../../ui/page-under-test';
import { startSettingsTabs } from '../settings-tab';
import units from '../settings-units/panel.html?raw';
import panel from './panel.html?raw';
import { startTabs } from './tabs';

// The click comes before startTabs has attached its listener, so nothing opens yet. startTabs then
// calls open() once by itself, which finds the tab already chosen.
test('a tab that was pressed before the settings had loaded opens with them', () => {
  provide({ catalogFoundationResource: () => null, posProductMetadataCacheKey: () => '|server||1' });
  const openManage = vi.fn(async () => {});
  window.VarnoSupplierDirectory = { openManage } as Partial<SupplierDirectory> as SupplierDirectory;
  document.body.innerHTML = panel;
  startSettingsTabs();
  element('[data-catalog-settings-tab="suppliers"]').click();
  expect(openManage).not.toHaveBeenCalled();
  startTabs();
  expect(openManage).toHaveBeenCalledOnce();
  const shown = [...document.querySelectorAll<HTMLElement>('[data-catalog-settings-panel]:not([hidden])')];
  expect(shown.map(({ ariaLabel }) => ariaLabel)).toEqual(['供应商']);
});

test('the units are read once more when the page has found the way to the database under the read', async () => {
  let place = '|server||1';
  const api = vi.fn(async () => ({ units: [{ code: '1', name: 'kg' }], version: 'a' }));
  provide({
    api: api as never,
    posProductMetadataCacheKey: () => place,
    catalogFoundationResource: () => ({ id: '7' }) as never,
    selectedDatabaseResource: () => null,
    databaseBackupReadOnly: () => false,
    canUseSelectedDatabaseRead: () => true,
  });
  // The units' own markup goes into their panel by hand, since the list that is checked at the end
  // must exist before the answer is drawn.
  element('[data-catalog-settings-panel="specifications"]').innerHTML = units;
  element('[data-catalog-settings-tab="specifications"]').click();
  // The key changes right after the click, before the test has waited for any request.
  place = '7|lan||1';
  await vi.waitFor(() => expect(api).toHaveBeenCalled());
  // The event makes startTabs compare the present shop with the one it noted at the click, and
  // read again when they differ.
  window.dispatchEvent(new Event('varno:catalog-connected'));
  await vi.waitFor(() => expect(element('#catalogSpecificationUnitList').textContent).toContain('kg'));
});
