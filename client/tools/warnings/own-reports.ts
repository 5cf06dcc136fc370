/*
 * Lists an author's own filings as cards and deletes one on request. A reading takes a number from
 * a shared counter, fetches the filings and draws them, but drops its answer or failure if a later
 * reading has begun meanwhile. Presses are caught on the list itself, so cards drawn later need no
 * listener of their own. A deletion asks first, then sends its request and reads the list and the
 * configuration anew.
 */
import { type ProductRiskReport, productRiskPaths } from '../../../contract/product-risk';
import { holdCurrent } from '../../core/current';
import { $, html, setHtml } from '../../core/dom';
import { blank } from '../../ui/look/blank';
import { loadConfiguration } from './configuration';
import { bridge, tellFailure } from './page';
import { reportCard } from './report-card';

let readings = 0;
const list = (): HTMLElement | null => $('#myProductRiskList');

/** Fails with its reason, which the list shows too unless it has something better. */
async function readOwnReports(): Promise<void> {
  readings += 1;
  const isLast = holdCurrent(() => readings);
  // Cards from an earlier reading stay while a new one runs and also when it fails; the reading
  // note and the failure text are for a list without cards.
  const hasCards = list()?.querySelector('article') !== null;
  if (!hasCards) setHtml(list(), html`<p class="note">正在读取…</p>`);
  try {
    const { items } = await bridge().api<{ items: ProductRiskReport[] }>(productRiskPaths.reports);
    if (!isLast()) return;
    const cards = items.map((report) => reportCard(report, 'mine'));
    setHtml(list(), cards.length > 0 ? html`${cards}` : blank('blank', '还没有备案', '您提交的备案会列在这里。'));
  } catch (error) {
    if (!isLast()) return;
    if (!hasCards) setHtml(list(), blank('failed', '没有读取成功', '请检查网络，然后按“刷新”。'));
    throw error;
  }
}

export const loadOwnReports = (): Promise<unknown> => readOwnReports().catch(tellFailure);

async function deleteReport(key: HTMLButtonElement, id: string): Promise<void> {
  const isMeant = await window.LumatraDialog?.confirm({
    icon: '删',
    title: '删除这条备案？',
    message: '删除后别的店查不到它，本月的名额也不会返还。',
    confirmText: '删除',
    focusCancel: true,
  });
  if (!isMeant) return;
  key.disabled = true;
  try {
    await bridge().api(`${productRiskPaths.reports}/${encodeURIComponent(id)}`, { method: 'DELETE' });
  } catch (error) {
    // The card is still there, so its key works again for another attempt.
    key.disabled = false;
    tellFailure(error);
    return;
  }
  bridge().notice('备案已删除');
  // It is deleted, whether or not the list can be read anew.
  key.remove();
  await Promise.all([readOwnReports(), loadConfiguration()]).catch(tellFailure);
}

export function followOwnReports(): void {
  $('#refreshMyProductRisk')?.addEventListener('click', loadOwnReports);
  list()?.addEventListener('click', ({ target }) => {
    const key = target instanceof Element ? target.closest<HTMLButtonElement>('[data-risk-delete]') : null;
    if (key?.dataset.riskDelete) void deleteReport(key, key.dataset.riskDelete);
  });
}
