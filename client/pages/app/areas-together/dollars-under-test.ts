/*
 * Gives the tests of dollar purchases a common page and a common language. It starts the editor
 * with its dollar part, opens a product from a prepared reply, types as a user would, and reads
 * back both the shown amounts and the body of a save. The sample purchase and the sample pesos
 * describe the same product, so a test can change one side and work out the other.
 */
import { userEvent } from 'vitest/browser';
import type { PosProduct } from '../../../../contract/editor';
import type { Purchase } from '../../../../contract/purchase';
import type { PosProductFields } from '../../../../contract/saving';
import { services } from '../../../core/services';
import { start } from '../../../purchase/dollars/start';
import type { UsdPurchase } from '../../../purchase/services';
import { startDecimalFields } from '../../../ui/numbers/decimal-handlers';
import { pretendHost } from '../../../ui/page-under-test';
import { barcode, contextReply, type EditorUnderTest, field, need, openEditorPage, product } from './editor-under-test';

/** For tests: the product editor beside an inquiry, in a program that knows dollars. */

type Dollars = Extract<Purchase, { currency: 'USD' }>;

/**
 * Fits the pesos below: 1.5 × 1000 = 1500 a piece, and 1.5 × 12 = 18 a carton. Changes come last,
 * so they win over these values.
 */
export const bought = (changes: Partial<Dollars> = {}): Dollars => ({
  currency: 'USD',
  cost_usd: '1.5',
  carton_usd: '18',
  rate: '1000',
  use_shared: false,
  rate_version: '',
  cost_source: 'unit',
  ...changes,
});

export const inPesos = { cost_price: 1500, carton_price: 18_000, carton_quantity: 12 };

const inquiry = `<div id="priceSearch">
  <label><input type="checkbox" id="directRetailEditMode"></label><button id="batchRetailEditMode"></button>
  <div class="price-search-controls"></div>
</div>`;

export function openWithDollars(host: string): EditorUnderTest {
  pretendHost(host);
  const page = openEditorPage();
  // The inquiry must be in the page before start() runs.
  document.body.insertAdjacentHTML('afterbegin', inquiry);
  startDecimalFields();
  start();
  return page;
}

export function dollars(): UsdPurchase {
  if (!window.VarnoUsdPurchase) throw new Error('Nobody buys in dollars here.');
  return window.VarnoUsdPurchase;
}

/** As the database has it. */
export async function openBought(
  page: EditorUnderTest,
  purchase: Purchase | null,
  changes: Partial<PosProduct> = inPesos,
): Promise<void> {
  // Closes what is open and sets the reply first, because the opening asks for it. Changes given
  // by a caller replace the sample pesos altogether, so a caller who wants to keep some has to
  // spread them in.
  services.closePosProductEditor();
  page.answer = (path) => ({
    ...contextReply(path, product({ barcode, ...changes })),
    purchase_context: { state: 'verified', purchase },
  });
  await services.openPosProductEditor(barcode);
  await dollars().whenReady();
}

export const amounts = (): string[] =>
  ['cost_price', 'carton_price', 'peso_cost_price'].map((name) => field(name).value);

/** What a save would say of the purchase; fails as the save would. */
export async function savedPurchase(): Promise<Partial<PosProductFields>> {
  // Goes first, because it rejects when the purchase may not be saved, and then no body is made.
  // Afterwards applyTo() alters the body in place: it adds the purchase or takes prices out, so an
  // empty object means that a save would leave the cost alone.
  await dollars().beforeSave();
  const price = (name: string): number | null => services.getPosMoneyNumber(field(name));
  const body = { cost_price: services.posEditorCostForCalculation(), carton_price: price('carton_price') };
  dollars().applyTo(body);
  return body;
}

/** With the keys, over what stands there; then the cursor leaves. */
export async function write(input: string, text: string): Promise<void> {
  await userEvent.click(need(input));
  // Selecting all first replaces the old text, and Tab leaves the field so that its change takes
  // effect. Braces and square brackets in the text would be read as names of keys.
  await userEvent.keyboard(`{Control>}a{/Control}${text}{Tab}`);
}
