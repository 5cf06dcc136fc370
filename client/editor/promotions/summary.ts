/*
 * Fills a card in the product editor with the promotions that name the shown barcode. A reset
 * hides and empties the card and starts a new read; the read fetches the whole directory, keeps
 * the matching rules and turns each into an article. The counter `posEditorPromotionSequence` lets
 * a late answer be recognised and dropped. What was read travels along to the edit buttons, so a
 * click hands on the same directory and scope. Both entry points are reached through `services`
 * once `startPromotionSummary` has run.
 */
import { type PromotionDirectory, type PromotionRule, promotionPaths } from '../../../contract/promotions';
import { holdCurrent } from '../../core/current';
import { $, html, type Markup, setHtml } from '../../core/dom';
import { editorDialog } from '../../core/navigation/product-editor';
import { promotionLimits } from '../../core/prices/offer-schedule';
import { provide, services } from '../../core/services';
import { presentPlace } from '../../core/sessions/product-place';
import type { EditorMode } from '../services';
import { currentPosEditorBarcode } from '../shown-product';
import { kindOf, localIsoDate, periodOf, termsOf } from './summary-rules';

/** The offers that the product in the editor is part of. */

let posEditorPromotionSequence = 0;

const card = (): HTMLElement | null => $('#posEditorPromotionSummary');

/** What the offers were read from. */
interface ReadDirectory {
  directory: PromotionDirectory;
  /**
   * The metadata cache key as it stood when the request began, not when a button is pressed.
   */
  scope: string;
  mode: EditorMode;
  barcode: string;
}

function resetProductPromotionCard(mode: EditorMode, barcode: string): void {
  card()?.classList.add('hidden');
  card()?.replaceChildren();
  void services.updatePosEditorPromotionSummary(mode, barcode);
}

async function updatePosEditorPromotionSummary(mode: EditorMode, barcode: string): Promise<void> {
  // Counted before the early return, so that a call without a barcode or for a new product also
  // outdates a read still under way.
  posEditorPromotionSequence += 1;
  const section = card();
  if (!section || mode === 'create' || !barcode) return;
  const scope = services.posProductMetadataCacheKey();
  const isCurrent = holdCurrent(() => posEditorPromotionSequence, presentPlace);
  try {
    const directory = await services.api<PromotionDirectory>(promotionPaths.directory, {
      cache: 'no-store',
      preserveDatabaseSessionOnForbidden: true,
    });
    if (!isCurrent()) return;
    // Codes are compared as text, so a numeric 779 matches "779". A missing code becomes an empty
    // string and can't match, because an empty barcode has already returned above.
    const rules = directory.items.filter(({ barcode: own, related_barcode, products = [] }) =>
      [own, related_barcode, ...products.map((one) => one.barcode)].some((code) => String(code ?? '') === barcode),
    );
    const offers = rules.map((rule) => offerOf(rule, { directory, scope, mode, barcode }));
    section.replaceChildren(...offers);
    section.classList.toggle('hidden', offers.length === 0);
  } catch {
    // The product can be edited without knowing its offers.
  }
}

function offerOf(rule: PromotionRule, read: ReadDirectory): HTMLElement {
  const offer = document.createElement('article');
  offer.className = 'pos-promotion';
  const { label, tab } = kindOf(rule);
  const { days, left, state } = periodOf(rule, localIsoDate());
  const limits = promotionLimits(rule);
  setHtml(
    offer,
    html`<h3><span class="state plain">${label}</span>${rule.name && html`<span>${rule.name}</span>`}</h3>
      <p class="note">${days}${left && html`<b class="${state}">${left}</b>`}</p>
      <ul>${termsOf(rule).map(termLine)}${limits && html`<li>${limits}</li>`}</ul>`,
  );
  // A copy, because prepending the node itself would take it out of the navigation. Without a tab
  // or a picture the check below skips this step.
  const art = tab && $(`#${tab} .promotion-nav-art`)?.cloneNode(true);
  if (art instanceof Element) {
    art.ariaHidden = 'true';
    offer.querySelector('.state')?.prepend(art);
  }
  if (window.VarnoOpenProductPromotion) offer.append(editKey(rule, read));
  return offer;
}

function termLine({ text, unitPrice }: ReturnType<typeof termsOf>[number]): Markup {
  return html`<li>${text}${unitPrice && html`<span>单价 <b>${unitPrice}</b></span>`}</li>`;
}

function editKey(rule: PromotionRule, read: ReadDirectory): HTMLButtonElement {
  const key = document.createElement('button');
  key.type = 'button';
  key.className = 'key dense';
  key.textContent = '编辑促销活动';
  // A rule that leaves `editable` undefined can still be edited; only an explicit false blocks it.
  // The id and the revision must both be present.
  key.disabled = !read.directory.can_manage || rule.editable === false || !rule.id || !rule.revision;
  key.addEventListener('click', () => void openOffer(key, rule, read));
  return key;
}

async function openOffer(key: HTMLButtonElement, rule: PromotionRule, read: ReadDirectory): Promise<void> {
  const { mode, barcode, directory, scope } = read;
  // The editor may have turned to another product by the time this is called, and its card must
  // not be filled for the old barcode.
  const refresh = (): void => {
    if (currentPosEditorBarcode() === barcode) void services.updatePosEditorPromotionSummary(mode, barcode);
  };
  // Disabled until the opening settles, so a second press can't start another one.
  key.disabled = true;
  try {
    await window.VarnoOpenProductPromotion?.(rule.id, editorDialog(), refresh, { directory, scope });
  } catch (error) {
    services.notice((error instanceof Error && error.message) || '活动读取失败，请重试', true);
  } finally {
    // A refresh replaces the card's content, which leaves this button detached with a new one in
    // its place.
    if (key.isConnected) key.disabled = false;
  }
}

export function startPromotionSummary(): void {
  provide({ resetProductPromotionCard, updatePosEditorPromotionSummary });
}
