/*
 * Fills the combo dialog's table body for the selected run. Progress, refusals and failures use
 * the same body as the result, as one wide row, so whatever is written last replaces what stood
 * there. Opening the dialog starts a load through the services. That load makes sure a run is
 * chosen, asks for its combos and checks after the answer that the choice still stands. Errors are
 * not caught while loading but by the click handler, which turns them into a message row.
 */
import { type PromotionCombo, purchasePaths } from '../../../contract/purchase';
import { connectionErrorText } from '../../core/connection-errors';
import { $, html, type Markup, setHtml } from '../../core/dom';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { money, quantity } from '../../ui/numbers/amounts';
import { wholePercent } from '../results-window/cells';
import { isOffline, refuseUnknownRun } from './offer-pages';

/** What the chosen wholesaler sells cheaper together. */

function say(text: string): void {
  setHtml($('#promotionCombosBody'), html`<tr><td class="pa-message" colspan="6">${text}</td></tr>`);
}

/**
 * Items not marked as included are left out. When none remain, the joined text is empty and the
 * cell falls back to the combo's note.
 */
function comboRow(combo: PromotionCombo): Markup {
  const items = combo.items
    .filter(({ included }) => included)
    .map(({ name, quantity: pieces }) => `${name} × ${quantity(pieces)}`);
  return html`<tr>
    <td><b>${combo.name}</b><small>${[combo.status, combo.description].filter(Boolean).join(' · ')}</small></td>
    <td>${items.join('，') || combo.note}</td>
    <td class="number-cell" data-label="进价合计">${money(combo.purchase_total)}</td>
    <td class="number-cell" data-label="售价合计">${money(combo.sales_total)}</td>
    <td class="number-cell" data-label="差价">${money(combo.profit)}</td>
    <td class="number-cell" data-label="利润">${wholePercent(combo.markup)}</td>
  </tr>`;
}

export async function loadPromotionCombos(): Promise<void> {
  say('正在读取…');
  // The dialog may be open before the page knows whose prices there are.
  if (!state.selectedRun) await services.loadResultRuns();
  // Taken after the wait, since loading the runs may have set it. The copy also shows later
  // whether the choice has moved.
  const run = state.selectedRun;
  if (!run) return say('请先选择供应商的价格');
  const combos = await services.api<PromotionCombo[]>(
    `${purchasePaths.promotionCombos}?run_id=${encodeURIComponent(run)}`,
  );
  // Offline, an empty answer may just mean that this run isn't on the device. The check throws
  // then, so the text for "no combos" isn't shown for such a run.
  if (combos.length === 0 && isOffline()) await refuseUnknownRun();
  // If run b was chosen while a was being asked for, a's combos are dropped and the load starts
  // over for b.
  if (run !== state.selectedRun) return loadPromotionCombos();
  if (combos.length > 0) setHtml($('#promotionCombosBody'), html`${combos.map(comboRow)}`);
  else say('这次采集没有组合优惠');
}

export function startPromotionCombos(): void {
  const dialog = $<HTMLDialogElement>('#promotionCombosDialog');
  $('#openPromotionCombos')?.addEventListener('click', () => {
    dialog?.showModal();
    // The dialog is already open by now, so a failed load has a place to be told.
    services.loadPromotionCombos().catch((error: unknown) => say(`没有读到组合优惠：${connectionErrorText(error)}`));
  });
  dialog?.querySelector('[data-close-combos]')?.addEventListener('click', () => dialog.close());
}
