/*
 * Runs the real start() on a small product dialog and follows a reading from the taps to the
 * copied text. The plain panel drawn on the third tap is rebuilt by a mutation observer, so the
 * checks on its look wait for a frame. Calls on the global tracker supply the readings.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { element, nextFrame } from '../../ui/page-under-test';
import { start } from './start';

const panel = (): HTMLElement | null => document.querySelector('#productReadTimingPanel');
const key = (caption: string): HTMLElement | undefined =>
  [...(panel()?.querySelectorAll('button') ?? [])].find(({ textContent }) => textContent === caption);

async function tapThrice(): Promise<void> {
  for (let tap = 0; tap < 3; tap += 1) element('#posEditorAdvancedTitle').click();
  await nextFrame();
}

beforeEach(() => {
  document.body.innerHTML = `<dialog id="posProductEditor" open><form id="posProductEditForm" data-mode="edit">
    <h3 id="posEditorAdvancedTitle">详细信息</h3></form></dialog>`;
  // start() looks up the heading once, so the markup has to be there first.
  start();
});

test('three taps show how long the open product took, in a form that can be read and copied', async () => {
  await tapThrice();
  // No product is being timed yet, so the taps draw nothing.
  expect(panel()).toBeNull();
  const trace = window.VarnoProductReadTiming?.begin('77', 'local');
  const request = window.VarnoProductReadTiming?.request('/api/pos-products/77');
  await tapThrice();
  expect(panel()?.textContent).toContain('商品资料 · 还没有结果');
  request?.end(true);
  trace?.finish();
  // This key clicks the plain panel's detached button, which draws a new plain panel for the
  // observer to rebuild.
  key('刷新')?.click();
  await nextFrame();
  expect(panel()?.textContent).toMatch(/商品资料 · \d\.\d{3} 秒 · 未成功/);

  const write = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue();
  key('复制全部记录')?.click();
  const [copied = ''] = write.mock.calls[0] ?? [];
  expect(copied.split('\n')[0]).toBe('打开商品用时\u3000本机');
  // The version survives the rebuild because it is read back from the plain text.
  expect(copied).toContain('诊断版本\u30001.28.19');
  expect(copied).not.toContain('收起');
  window.VarnoProductReadTiming?.reset();
  expect(panel()).toBeNull();
});

test('without a reading that can be shown the plain panel stays as it is', async () => {
  const plain = document.createElement('section');
  plain.id = 'productReadTimingPanel';
  plain.textContent = '诊断';
  element('#posProductEditForm').append(plain);
  await nextFrame();
  expect(plain.textContent).toBe('诊断');
});
