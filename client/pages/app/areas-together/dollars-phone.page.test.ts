/*
 * Checks buying in dollars inside the phone app, where a panel with a rate switches the product
 * editor between dollars and pesos. One page serves the whole file; each test puts a rate to use
 * if it needs one, opens a product through a prepared reply, types into real fields and compares
 * what is shown with what a save would send. It also covers slow and failed readings, changes that
 * wait for the database and the phone's own copy of a product.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type { Purchase } from '../../../../contract/purchase';
import { services } from '../../../core/services';
import { state } from '../../../core/state';
import type { AndroidEditorLayout } from '../../../editor-layout/services';
import {
  amounts,
  bought,
  dollars,
  inPesos,
  openBought,
  openWithDollars,
  savedPurchase,
  write,
} from './dollars-under-test';
import { type EditorUnderTest, field, need } from './editor-under-test';

const form = () => need<HTMLFormElement>('#posProductEditForm');
const toggle = () => need('#openAndroidUsdPurchase');
const panel = () => need('#posUsdPurchasePanel');
const tip = () => need('.usd-editor-status').textContent;

let page: EditorUnderTest;
let currency: 'USD' | 'ARS' | null = null;
beforeAll(() => {
  // Put on window before the page starts. The function reads the variable at each call, so
  // arrange() has only to assign it; the cast is there because currency is the one member given.
  Object.assign(window, { VarnoAndroidEditorLayout: { currency: () => currency } as AndroidEditorLayout });
  page = openWithDollars('VarnoAndroid/3.0');
});

/** As the settings of the editor do. */
function arrange(wanted: typeof currency): void {
  // Assigned before the event goes out, so that listeners asking for the currency get the new one.
  currency = wanted;
  form().dispatchEvent(new CustomEvent('poseditorpresetapplied', { bubbles: true }));
}

async function useDollars(rate = '1000'): Promise<void> {
  // The toggle is pressed only while the panel is hidden, so the helper also works when it is
  // already open.
  if (panel().hidden) toggle().click();
  await write('#posUsdPurchaseRate', rate);
  need('#posUsdPurchaseApply').click();
}

beforeEach(() => {
  // The page lives through all the tests, so an open product, a stored rate and an arrangement
  // would otherwise carry over.
  services.closePosProductEditor();
  localStorage.clear();
  arrange(null);
});

test('products open in pesos until a rate is put to use, and again after the panel is left', async () => {
  await openBought(page, bought());
  expect([panel().hidden, field('cost_price').value, await savedPurchase()]).toEqual([true, '1.500', {}]);
  services.closePosProductEditor();
  toggle().click();
  // An open panel is not enough: dollars are wanted only once a rate has been applied.
  expect(dollars().wantsDirectEditor()).toBe(false);
  await useDollars();
  expect([toggle().ariaPressed, dollars().wantsDirectEditor()]).toEqual(['true', true]);
  await openBought(page, null);
  // At 1000 pesos a dollar, 1500 becomes 1,5 and 18000 becomes 18. The fields use a comma for
  // decimals and a dot for thousands.
  expect(amounts()).toEqual(['1,5', '18', '1.500']);
  services.closePosProductEditor();
  need('#exitAndroidUsdPurchase').click();
  await openBought(page, null);
  expect([panel().hidden, field('cost_price').value]).toEqual([true, '1.500']);
});

test('what is typed while it is being read how the product is bought stays', async () => {
  await useDollars();
  await openBought(page, null);
  // Does nothing until load() asks for the product; then the resolver of that request takes its
  // place, so the reply can be held back while something is typed.
  let answer = (_reply: { purchase: Purchase }): void => {};
  page.answer = () => new Promise((resolve) => (answer = resolve));
  // What was read at the opening is dropped, so load() has to ask again.
  window.VarnoProductEditorContext?.reset();
  const loading = dollars().load();
  // Settles although the reply is still held back: editing need not wait for the reading.
  await dollars().whenReadyToEdit();
  await write('[name="cost_price"]', '2,125');
  answer({ purchase: bought() });
  await loading;
  // The typed 2,125 wins over the 1.5 in the reply, and the carton follows from it: 2.125 × 12 =
  // 25.5.
  expect(amounts().slice(0, 2)).toEqual(['2,125', '25,5']);
  expect(await savedPurchase()).toMatchObject({ purchase: { cost_usd: '2.125', carton_usd: '25.5' } });
});

test('a change that waits for the database speaks of the dollars only when they were changed', async () => {
  await useDollars();
  await openBought(page, bought());
  const waiting = (): [object, object] => {
    // A fresh copy each time, because captureDeferred() changes the object it is given: it takes
    // out peso prices that nobody touched, or adds the purchase. What it returns is the state to
    // compare with later.
    const fields = { name: 'YERBA', ...inPesos };
    return [dollars().captureDeferred(fields), fields];
  };
  const [kept, { carton_quantity }] = [{ baseline: bought() }, inPesos];
  expect(waiting()).toEqual([kept, { name: 'YERBA', carton_quantity }]);
  await write('[name="cost_price"]', '2');
  // 2 dollars at 1000 are 2000 pesos, and a carton of 12 makes 24000.
  expect(waiting()).toMatchObject([kept, { purchase: { cost_usd: '2' }, cost_price: 2000, carton_price: 24_000 }]);
});

test('what could not be read, and nobody has changed, stays as it is', async () => {
  await useDollars();
  await openBought(page, null);
  form().reset();
  Object.assign(field('cost_price'), { value: '1.500' });
  page.answer = () => Promise.reject(new Error('no line'));
  window.VarnoProductEditorContext?.reset();
  await dollars().load();
  // The 1500 pesos are shown as 1,5 dollars, but a save says nothing of prices, since the failed
  // reading left unknown how the product is bought. Typing a price makes it the user's own, and
  // then it is sent.
  expect([field('cost_price').value, await savedPurchase()]).toEqual(['1,5', {}]);
  await write('[name="cost_price"]', '2');
  expect(await savedPurchase()).toMatchObject({ purchase: { cost_usd: '2' }, cost_price: 2000 });
});

test('a product from the phone’s copy is shown in dollars, and takes the newer pesos of the database', async () => {
  await useDollars();
  await openBought(page, null);
  form().reset();
  const { product } = state.onlineProductDraftBase ?? {};
  // The product moves from the online base to the offline one, so the editor has only the phone's
  // copy to go by.
  Object.assign(state, { onlineProductDraftBase: null, offlineProductBase: product });
  form().dataset.backupFirstUsdPreview = 'true';
  for (const [name, pesos] of Object.entries(inPesos)) field(name).value = String(pesos);
  page.answer = vi.fn();
  await dollars().load();
  // The empty list of calls shows that load() converted the copy's pesos without asking the
  // database.
  expect([amounts(), vi.mocked(page.answer).mock.calls]).toEqual([['1,5', '18', '1.500'], []]);
  const newer = { cost_price: 1234.567, carton_price: 14_814.8 };
  dollars().applyVerifiedBackupPesos(newer);
  // Dollars show up to three decimals and pesos two: 1234.567 / 1000 is shown as 1,235, while the
  // pesos read 1.234,57.
  expect(amounts()).toEqual(['1,235', '14,815', '1.234,57']);
  await write('[name="carton_price"]', '24');
  // The second argument holds the dollars that were typed; they stand against the newer pesos, so
  // 24 a carton stays and gives 2 a piece.
  dollars().applyVerifiedBackupPesos(newer, { cost_price: '2', carton_price: '24' });
  expect(amounts()).toEqual(['2', '24', '2.000']);
});

test('the editor’s arrangement switches the open product, once there is a rate', async () => {
  // The rate comes from the product itself here, as no rate was applied on the device.
  await openBought(page, bought({ rate: '1000' }));
  arrange('USD');
  expect([dollars().enabled(), field('cost_price').value]).toEqual([true, '1,5']);
  arrange('ARS');
  expect(await savedPurchase()).toMatchObject({ purchase: { currency: 'ARS' }, cost_price: 1500 });

  await openBought(page, null);
  arrange('USD');
  expect([dollars().enabled(), tip()]).toEqual([false, '请先填写美元汇率，原比索金额已保留。']);
  await write('#posEditorUsdRate', '750');
  // The pesos were kept while there was no rate, so they can be converted now: 1500 / 750 = 2 and
  // 18000 / 750 = 24.
  expect(amounts()).toEqual(['2', '24', '1.500']);
});
