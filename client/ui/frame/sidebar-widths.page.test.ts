/*
 * Measures real tabs in a browser page that poses as the desktop shell. The parts have fixed pixel
 * widths, so the expected tab widths can be worked out by hand. The first pass comes from
 * initialization, the second from changes to the page alone.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { element, nextFrame, pretendHost } from '../page-under-test';
import { initializeWindowsSidebarCardWidths } from './sidebar-widths';
import '../look/components.css';
import './sidebar-widths.css';
import '../look/tokens.css';

test('in the desktop shell a tab is as wide as its words need, with some air', async () => {
  await page.viewport(1280, 800);
  pretendHost('VarnoWindows/2.0');
  document.documentElement.classList.add('windows-product-client');
  const part = (width: number): string => `<span style="width:${width}px;flex:none">.</span>`;
  document.body.innerHTML = `<nav class="tabs sidebar" style="width:190px">
    <button class="tab" id="short" style="gap:11px">${part(30)}${part(59)}<span hidden>短</span></button>
    <button class="tab" id="long" style="gap:11px">${part(30)}${part(120)}</button></nav>`;
  initializeWindowsSidebarCardWidths();
  const widths = (): number[] => ['#short', '#long'].map((id) => element(id).offsetWidth);
  // The short tab has 30 + 59 + one gap of 11 = 100, times 1.3 = 130; its hidden span adds neither
  // width nor gap. The long one would need 209, so the sidebar's inner room caps it at 165.
  await expect.poll(widths).toEqual([130, 165]);
  element('#short').append(document.createElement('b'));
  element('#short b').style.width = '9px';
  element('#long').classList.add('hidden');
  await nextFrame();
  // A third part brings a second gap: (30 + 59 + 9 + 22) × 1.3 = 156.
  await expect.poll(widths).toEqual([156, 0]);
});
