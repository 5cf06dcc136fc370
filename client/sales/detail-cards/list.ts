/*
 * Draws the sold lines as cards and keeps them in step with the state in shown. A new list is
 * stored there first, then drawn with what is known already; products and register names that
 * arrive later are written into the standing cards. New lists and messages raise shown.generation,
 * by which a product answer that comes too late is recognised and dropped. Texts are fitted in the
 * frame after a drawing, because fitting has to measure them.
 */
import type { SalesDetailLine, SalesDetails } from '../../../contract/sales';
import { $, html, type Markup, setHtml } from '../../core/dom';
import { detailExtras, detailExtrasScope, keptExtrasScope } from '../detail-fields/kept';
import { followWidth } from '../receipt-cards/fitting';
import { giftsLast, hasGift, inPromotionGroups, savedTogether } from '../receipt-cards/groups';
import { salesDetailsMoney } from '../session/amounts';
import { detailCard, registerText } from './card';
import { showFigures, showFiguresComing } from './figures';
import { fitDetailTexts } from './fitting';
import { lookUpProducts } from './products';
import { detailsGuard, shown, shownLines } from './shown';
import { followReceipts, labelWayBack } from './way-back';

/** The sold lines, and those of one receipt, as cards in place of the table. */

const panel = (): HTMLElement | null => $('#salesDetails');
const list = (): HTMLElement | null => $('#salesDetailCards');
const fit = (): void => fitDetailTexts(panel());

/**
 * The container is made on first use and then kept. Its click listener sits on the container and
 * not on the cards, so it is bound once and outlives each replacement of the content.
 */
function cardList(): HTMLElement {
  const existing = list();
  if (existing) return existing;
  const made = document.createElement('div');
  made.id = 'salesDetailCards';
  made.className = 'card sales-detail-cards';
  $('#salesDetailsTable')?.parentElement?.after(made);
  followReceipts(made);
  return made;
}

/**
 * The guard under which products were last drawn. When it differs at the next drawing, the
 * products read under the earlier access are dropped.
 */
let seenGuard = '';

function forgetProductsOfOthers(): void {
  if (detailsGuard() !== seenGuard) shown.products.clear();
  seenGuard = detailsGuard();
}

const sortColumns = [
  { key: 'barcode', label: '条码' },
  { key: 'sold_at', label: '销售时间' },
  { key: 'name', label: '商品名称' },
  { key: 'unit_price', label: '单价' },
  { key: 'quantity', label: '数量' },
  { key: 'line_amount', label: '金额' },
];

/** Draws what is known already once more, as after a change of the settings. */
export function redrawCards(): void {
  // Has to come before shownLines(), which merges the known products into the lines; afterwards
  // the old ones would be drawn once more.
  forgetProductsOfOthers();
  const { details, isReceipt } = shown;
  const cards = list();
  if (!details || !cards) return;
  setHtml(cards, linesOf(shownLines(), isReceipt));
  showFigures(details.totals ?? {}, isReceipt);
  const columns = sortColumns.filter(({ key }) => !isReceipt || key !== 'sold_at');
  window.VarnoSalesReportSort?.render(
    'details',
    columns.map((column) => ({ ...column, visible: true })),
  );
  requestAnimationFrame(fit);
}

/** Their names may come after the cards, which stay: somebody may just be pressing one. */
export function nameRegisters(): void {
  // Finds each card by its record id and changes only the label, so the card element itself is
  // kept. A register without a known name goes by its code.
  for (const { record_id, register } of shown.details?.items ?? []) {
    const card = list()?.querySelector(`[data-detail-record="${CSS.escape(String(record_id))}"]`);
    const label = card?.querySelector<HTMLElement>('.detail-register-label');
    const text = registerText(shown.registers.get(register) ?? register);
    if (label) Object.assign(label, { textContent: text, title: text });
  }
  requestAnimationFrame(fit);
}

function linesOf(lines: readonly SalesDetailLine[], isReceipt: boolean): Markup {
  if (lines.length === 0) return html`<p class="muted">暂无销售明细</p>`;
  const extras = detailExtras();
  const places = new Map(lines.map((line, index) => [line, index]));
  const cardOf = (line: SalesDetailLine): Markup => {
    const register = shown.registers.get(line.register) ?? line.register;
    return detailCard(line, extras, { isReceipt, index: places.get(line) ?? 0, register });
  };
  // Asked twice below, once for the grouping and once for the frame. Outside a receipt it is false
  // for any group, so no line gets a frame or a saving there.
  const isGroup = (group: readonly SalesDetailLine[]): boolean => isReceipt && hasGift(group);
  return html`${inPromotionGroups(lines, isGroup).map((group) => (isGroup(group) ? offerOf(group, cardOf) : group.map(cardOf)))}`;
}

function offerOf(group: readonly SalesDetailLine[], cardOf: (line: SalesDetailLine) => Markup): Markup {
  const saved = savedTogether(group);
  return html`<div class="detail-recorded-group">${giftsLast(group).map(cardOf)}${saved > 0 && html`<p class="detail-recorded-saving">本组共省 <b>${salesDetailsMoney(saved)}</b></p>`}</div>`;
}

/**
 * Returns false, with shown untouched, where the page has no details table. With null details the
 * state is reset, but redrawCards stops early and the cards stay as they were.
 */
export function renderDetailCards(details: SalesDetails | null = null, isReceipt = false): boolean {
  if (!$('#salesDetailsTable')) return false;
  shown.generation += 1;
  // Compares with the previous details, so it must run before the assignment below. The products
  // survive when the same object is drawn again or when goBack has just restored them; that
  // permission holds for one drawing.
  if (details !== shown.details && !shown.keepsProducts) shown.products.clear();
  shown.keepsProducts = false;
  // Stands after the check above on purpose: a change of scope drops even the products that goBack
  // brought along.
  if (keptExtrasScope() !== null && keptExtrasScope() !== detailExtrasScope()) shown.products.clear();
  Object.assign(shown, { details, isReceipt });
  panel()?.classList.add('fixed-sales-details');
  panel()?.classList.toggle('receipt-details-mode', isReceipt);
  const cards = cardList();
  redrawCards();
  for (const id of ['salesDetailsQuickRanges', 'salesDetailsDateLabel']) {
    document.getElementById(id)?.classList.toggle('hidden', isReceipt);
  }
  labelWayBack();
  followWidth(panel(), fit);
  if (details) void lookUpProducts(cards, fit);
  return true;
}

/** What the cards show since now may say more of today's products. */
export function refreshProducts(): void {
  const cards = list();
  if (cards && shown.details) void lookUpProducts(cards, fit);
}

/** One line in place of the cards. */
export function showDetailMessage(text: string, look = 'muted'): void {
  // Raising the generation makes a running product lookup give up. With details at null,
  // redrawCards and refreshProducts do nothing, so the message stays until the next list.
  shown.generation += 1;
  shown.details = null;
  setHtml(cardList(), html`<p class="${look}">${text}</p>`);
  if (look === 'detail-loading') showFiguresComing(shown.isReceipt);
}
