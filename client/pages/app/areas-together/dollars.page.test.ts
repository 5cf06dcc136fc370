/*
 * Checks buying in dollars at the computer, where a tick beside the rate says in which currency
 * products are seen. The tests follow an amount from the field to the body of a save: shown
 * rounded, but kept with its full digits. They also tell the rate of the device from that of a
 * single product, and cover refused saves and a change of shop. One page is shared, so the editor
 * is closed and the device rate typed anew before each test.
 */
import { beforeAll, beforeEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { services } from '../../../core/services';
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

const deviceRate = 'varno-usd-rate-v1';
const dollarTick = () => need<HTMLInputElement>('#posUsdPurchaseEnabled');

let page: EditorUnderTest;
beforeAll(() => {
  page = openWithDollars('VarnoWindows/1.0');
});
beforeEach(async () => {
  services.closePosProductEditor();
  await write('#posUsdPurchaseRate', '1000');
});
/** What the panel says of the next product. */
const choose = (inDollars: boolean): void => {
  // Moves the tick to the opposite first if it already stands as wanted, so that the last step is
  // a click in either case and its handlers run.
  for (const isOn of [!inDollars, inDollars]) if (dollarTick().checked !== isOn) dollarTick().click();
};

test('a product opens in the currency that it is bought in, and is saved with the same digits', async () => {
  // 4 dollars for 12 pieces do not divide evenly. The field shows 0,333, yet an untouched save
  // must give back the twelve decimals, or each save would shift the cost a little.
  const third = bought({ cost_usd: '0.333333333333', carton_usd: '4' });
  await openBought(page, third, { ...inPesos, cost_price: 333.33, carton_price: 4000 });
  expect(amounts()).toEqual(['0,333', '4', '333,33']);
  expect(await savedPurchase()).toEqual({ purchase: third, cost_price: 333.33, carton_price: 4000 });
  await openBought(page, null);
  expect([dollars().enabled(), await savedPurchase()]).toEqual([false, { cost_price: 1500, carton_price: 18_000 }]);
});

test('seen in pesos, a product is still bought in dollars until it gets new prices', async () => {
  choose(false);
  await openBought(page, bought());
  expect([dollars().enabled(), field('cost_price').value]).toEqual([false, '1.500']);
  // Being shown in pesos is no change of the purchase, so nothing is sent. Only the typed 1600
  // turns it into a purchase in pesos.
  expect(await savedPurchase()).toEqual({});
  await write('[name="cost_price"]', '1600');
  expect(await savedPurchase()).toMatchObject({ purchase: { currency: 'ARS' }, cost_price: 1600 });
});

test('dollars follow from pesos and pesos from dollars, with all their digits', async () => {
  await write('#posUsdPurchaseRate', '3');
  choose(true);
  await openBought(page, null, { cost_price: 1000, carton_price: 0, carton_quantity: 5 });
  expect(amounts()).toEqual(['333,333', '0', '1.000']);
  await write('[name="peso_cost_price"]', '2.000');
  // 2000 / 3 is 666.666666666667, and the carton is worked out from those digits: times 5 gives
  // 3333.333.
  expect(amounts()).toEqual(['666,667', '3.333,333', '2.000']);
  expect(await savedPurchase()).toMatchObject({
    purchase: { cost_usd: '666.666666666667', rate: '3' },
    cost_price: 2000,
  });
  await write('[name="carton_price"]', '12');
  // The carton now leads: 12 / 5 = 2.4 dollars, times 3 = 7.2 pesos, and the source of the cost is
  // noted as carton.
  expect(amounts()).toEqual(['2,4', '12', '7,2']);
  expect(await savedPurchase()).toMatchObject({
    purchase: { cost_usd: '2.4', carton_usd: '12', cost_source: 'carton' },
  });
  // With no pieces in a carton its price cannot be divided into a cost, so the save is refused.
  await write('[name="carton_quantity"]', '0');
  await expect(savedPurchase()).rejects.toThrow('美元成本价');
  await openBought(page, null, { cost_price: undefined, carton_price: undefined });
  expect(await savedPurchase(), 'nothing is known of its cost').toEqual({});
});

// A dot followed by three digits is left as a mark of thousands, unless a zero stands before it;
// with two digits after it, it becomes the decimal comma.
test.each([
  ['1.460', '1.460'],
  ['1.46', '1,46'],
  ['0.345', '0,345'],
  ['1,460', '1,460'],
])('%s dollars, typed key by key, are %s, as they are when pasted', async (keys, shown) => {
  choose(true);
  await openBought(page, bought());
  await userEvent.clear(field('cost_price'));
  await userEvent.type(field('cost_price'), keys);
  expect(field('cost_price').value).toBe(shown);
});

test('the rate belongs to the device until one is typed for the product alone', async () => {
  choose(true);
  // Typed once more, it confirms no price.
  await write('#posUsdPurchaseRate', '1000');
  await openBought(page, bought({ rate: '900' }));
  // The product was saved at 900 and the device is at 1000, so the dollars alone do not settle the
  // pesos. The save stops and puts the cursor into the product's own rate.
  await expect(savedPurchase()).rejects.toThrow('上次保存的汇率 900 与本机汇率 1.000 不同');
  expect(document.activeElement).toBe(need('#posEditorUsdRate'));
  await write('#posEditorUsdRate', '950,5');
  // 1.5 × 950.5 = 1425.75, with a rate that counts for this product alone.
  expect(await savedPurchase()).toMatchObject({ purchase: { cost_usd: '1.5', rate: '950.5' }, cost_price: 1425.75 });
  services.closePosProductEditor();
  // Polled, because the panel need not be back at the device rate as soon as the editor closes.
  await expect.poll(() => need<HTMLInputElement>('#posUsdPurchaseRate').value).toBe('1.000');
  expect(localStorage.getItem(deviceRate)).toBe('1000');
});

// A third decimal and a sixth digit before the comma are dropped, and so is a minus sign.
test.each([
  ['1,234', '1,23'],
  ['100000', '10.000'],
  ['-5', '5'],
])('a rate takes no more than it may hold: %s is %s', async (text, shown) => {
  await write('#posUsdPurchaseRate', text);
  expect(need<HTMLInputElement>('#posUsdPurchaseRate').value).toBe(shown);
});

test('what was begun for one shop is not saved in another', async () => {
  choose(true);
  await openBought(page, bought());
  const { scope } = page;
  // The scope begins with the shop and also holds the way to it. Changing lan to remote keeps the
  // shop and may be saved; changing the leading 7 to 8 must be refused.
  page.scope = scope.replace('lan', 'remote');
  expect(await savedPurchase(), 'another way to the same shop').toMatchObject({ purchase: { cost_usd: '1.5' } });
  page.scope = scope.replace(/^7/, '8');
  await expect(savedPurchase()).rejects.toThrow('原金额未保存');
  page.scope = scope;
});

test('a failed save gives back the dollars that were typed', async () => {
  choose(true);
  await openBought(page, bought());
  await write('[name="peso_cost_price"]', '1000,01');
  const typed = await savedPurchase();
  // 1000.01 / 1000 = 1.00001 has more decimals than the field shows, so the text alone could not
  // bring it back.
  expect(typed).toMatchObject({ purchase: { cost_usd: '1.00001' }, cost_price: 1000.01 });
  // Taken before the product is opened again, which would overwrite both. The shown text goes back
  // into the fields first, then restore() brings the exact digits behind it.
  const [shown, restore] = [amounts(), dollars().captureDraft()];
  await openBought(page, bought());
  for (const [place, name] of ['cost_price', 'carton_price'].entries()) field(name).value = shown[place] ?? '';
  restore(() => true);
  expect(await savedPurchase()).toEqual(typed);
});

test('prices of a save that was refused come back in the currency that they were given in', async () => {
  choose(false);
  await openBought(page, null);
  // Given in dollars at 900: 1350 / 900 = 1.5 and 16200 / 900 = 18. They must return as dollars
  // although pesos are chosen.
  const given = { cost_price: 1350, carton_price: 16_200, purchase: bought({ rate: '900' }) };
  dollars().resumePrices(given);
  expect([amounts(), await savedPurchase()]).toEqual([['1,5', '18', '1.350'], given]);
  choose(true);
  await openBought(page, bought());
  // Without a purchase the price was given in pesos, so the product becomes one bought in pesos;
  // the carton price, not mentioned, keeps its 18000.
  dollars().resumePrices({ cost_price: 1600 });
  expect(await savedPurchase()).toMatchObject({
    purchase: { currency: 'ARS' },
    cost_price: 1600,
    carton_price: 18_000,
  });
});
