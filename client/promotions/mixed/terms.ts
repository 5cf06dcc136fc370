/*
 * Supplies the middle part of the rule editor for activities in which pieces of several products
 * count together. `createTermsByProduct` keeps the product rows, while one set of tiers, shared by
 * them, is built here along with a trial price. Input and clicks lead to `refresh`, which shows or
 * hides the tiers and reckons the trial anew. On saving, `read` checks the number of products and
 * the dates, then hands over to the products' own `read`, whose content takes in the tiers.
 */
import type { PromotionRule, PromotionTier } from '../../../contract/promotions';
import { html, setHtml } from '../../core/dom';
import { promotionWeekdays, weekdayText } from '../../core/prices/offer-schedule';
import type { RuleEditorRequest } from '../inner-services';
import { createTermsByProduct } from '../rule-editor/by-product';
import type { ActivityTerms, EditorFrame } from '../rule-editor/frame';
import type { ProductRow } from '../rule-editor/product-row';
import { createTierRows } from '../tiers/rows';
import { createTrial } from './trial';

const mostProducts = 10;

/** Several products whose pieces count together: any six of these cost so much. */
export function createMixedTerms(frame: EditorFrame, { rule, product }: RuleEditorRequest): ActivityTerms {
  const { fields } = frame;
  holdEveryDay(frame, rule);
  // Rows are added and never taken out. `chosen` asks the page which of them are still there, so a
  // removed row drops out by itself and the rest keep the order in which they were added.
  const everChosen: ProductRow[] = [];
  const chosen = (): ProductRow[] => everChosen.filter(({ element }) => fields.contains(element));
  // A row without a known price is skipped, so this may be shorter than `chosen`.
  const prices = (): number[] => chosen().flatMap((row) => row.retailPrice() ?? []);

  const products = createTermsByProduct(
    frame,
    {
      mostProducts,
      // A product has no terms of its own here, hence the reader that answers null; the row is
      // just remembered.
      addFields(row) {
        everChosen.push(row);
        row.element.dataset.countsTogether = '';
        return () => null;
      },
      // `readTiers` is a constant defined further down, so this may not run before
      // `createMixedTerms` has got past it.
      contentOf: (_barcode, _terms, all) => ({
        type: 'mixed_quantity_price',
        products: Object.keys(all),
        tiers: readTiers(),
      }),
    },
    (rule?.products ?? []).flatMap(({ barcode }) => (rule ? { ...rule, barcode } : [])),
    product,
  );

  const box = document.createElement('fieldset');
  box.className = 'promo-product mixed-tiers';
  setHtml(box, html`<legend>组合价格（最多6档）</legend><p class="note">上面的商品随意搭配，够件数就按合计收。</p>`);
  const keys = document.createElement('div');
  // The lowest price is passed as a function because the products change while the editor is open.
  // At 1000 and 999 it gives 999; with no price known it gives Infinity.
  const tiers = createTierRows(box, 'mixed_quantity_price', rule?.tiers, keys, false, () => Math.min(...prices()));
  const readTiers = (): PromotionTier[] => rising(tiers());
  box.append(keys);
  fields.append(box);
  const reckon = createTrial(box, readTiers, () => prices()[0] ?? null);

  const refresh = (): void => {
    // What isn't shown isn't asked for.
    box.disabled = chosen().length === 0;
    box.hidden = box.disabled;
    reckon();
  };
  refresh();
  // A changed product can alter the lowest price, so the tiers are told through an input event of
  // their own. That event doesn't bubble, so it can't come back here and start a loop.
  fields.addEventListener('input', (event) => {
    // The tiers hear by themselves what is typed into them.
    if (!(event.target instanceof Node && box.contains(event.target))) box.dispatchEvent(new Event('input'));
    refresh();
  });
  // A tier may have come or gone.
  box.addEventListener('click', refresh);

  return {
    ...products,
    // Replaces the `read` spread in above and calls it last, so a missing product or date is
    // reported before faults in the tiers.
    read() {
      const { length } = chosen();
      if (length < 1 || length > mostProducts) throw new Error(`请选择1至${mostProducts}种商品`);
      const dates = fields.querySelectorAll<HTMLInputElement>('[name="starts_on"], [name="ends_on"]');
      if ([...dates].some(({ value }) => !value)) throw new Error('请选择开始和结束日期');
      return products.read();
    },
  };
}

/** These activities hold on every day; one from another program may not have done so. */
function holdEveryDay({ weekdays, fields }: EditorFrame, rule: PromotionRule | undefined): void {
  weekdays.hidden = true;
  // The boxes are hidden but still hold the weekdays, so they are ticked too.
  for (const day of weekdays.querySelectorAll('input')) day.checked = true;
  const days = rule ? promotionWeekdays(rule) : [];
  // No days and seven days both mean no restriction, so there is nothing to announce. A rule for
  // days 1 and 2 gets the note.
  if (days.length === 0 || days.length === 7) return;
  const note = document.createElement('p');
  note.className = 'note';
  note.textContent = `现在只限${weekdayText(days)}，保存后每天有效。`;
  fields.append(note);
}

/**
 * Compares each tier with the one before it, so the order given counts. 6 for 5000 and 12 for
 * 9000.50 pass; 12 for 5000 or less fails, and so does a later tier without a total, which
 * compares as NaN.
 */
function rising(tiers: PromotionTier[]): PromotionTier[] {
  const isRising = tiers.every((tier, index) => {
    const lower = tiers[index - 1];
    return !lower || Number(tier.total_price) > Number(lower.total_price);
  });
  if (!isRising) throw new Error('件数多的一档，合计售价也须更高');
  return tiers;
}
