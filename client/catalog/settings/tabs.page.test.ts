import { expect, test, vi } from 'vitest';
import { provide } from '../../core/services';
import type { SupplierDirectory } from '../../purchase/services';
import { element } from '../../ui/page-under-test';
import { startSettingsTabs } from '../settings-tab';
import panel from './panel.html?raw';
import { startTabs } from './tabs';

test('a tab that was pressed before the settings had loaded opens with them', () => {
  provide({ catalogFoundationResource: () => null });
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
