/*
 * Checks the promotion card of the editor against replies that the tests hand out themselves, so
 * they decide when and in which order answers arrive. Resetting the card for a product starts a
 * read; its reply is filtered to the offers that name this product and then shown. Late replies,
 * failed reads, a changed connection and the way into editing an offer are each tried on the page.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { services } from '../../core/services';
import { element } from '../../ui/page-under-test';
import { barcode, isShown, openPanels, showProduct, text } from '../panels-under-test';

const card = '#posEditorPromotionSummary';
/**
 * The name looks like markup on purpose: it has to appear as the text <i> and not become an
 * element.
 */
const offer = { id: '4', revision: 2, editable: true, type: 'buy_get', name: '<i>', buy_quantity: 2, gift_quantity: 1 };
const directory = (items: unknown[], can_manage = true) => ({ can_manage, items });

// The opener sits on the window and would otherwise reach the tests that follow.
afterEach(() => {
  window.VarnoOpenProductPromotion = undefined;
});

test('the offers that name the product are shown, as its own or as a companion', async () => {
  const { requests } = openPanels();
  services.resetProductPromotionCard('edit', barcode);
  expect(isShown(card)).toBe(false);
  // One of these names another product and the other names none, so neither may appear among the
  // three.
  const others = [{ ...offer, barcode: '1' }, { ...offer }];
  const together = { ...offer, products: [{ barcode: '1' }, { barcode }] };
  const own = [{ ...offer, barcode }, { ...offer, related_barcode: barcode }, together];
  await requests[0]?.answer(directory([...own, ...others]));
  expect(document.querySelectorAll(`${card} article`)).toHaveLength(3);
  expect(text(`${card} article`)).toBe('买赠<i> 不限 至 不限 买2件送1件');
});

// One broken entry spoils the whole reply: the good offer beside it isn't shown either, and the
// user is told nothing.
test.each([
  ['a reply without offers', (request?: Answering) => request?.answer({})],
  ['an offer that is none', (request?: Answering) => request?.answer(directory([{ ...offer, barcode }, null]))],
  ['a failure', (request?: Answering) => request?.fail(new Error('x'))],
])('%s leaves no trace', async (_, settle) => {
  const { requests, said } = openPanels();
  services.resetProductPromotionCard('edit', barcode);
  await settle(requests[0]);
  expect([isShown(card), element(card).childElementCount, said]).toEqual([false, 0, []]);
});
type Answering = ReturnType<typeof openPanels>['requests'][number];

test('the offers of a product that was left don’t appear', async () => {
  const { requests } = openPanels();
  services.resetProductPromotionCard('edit', barcode);
  // The second product's read is answered first. The reply for the first comes last and must not
  // bring up its offers. A reset for a new product hides the card and sends no request, so the
  // count stays at 2.
  services.resetProductPromotionCard('edit', '222');
  await requests[1]?.answer(directory([]));
  await requests[0]?.answer(directory([{ ...offer, barcode }]));
  services.resetProductPromotionCard('create', barcode);
  expect([isShown(card), requests.length]).toEqual([false, 2]);
});

// Only the middle part of the key changes, from the local way to the remote one. The shop, 7, is
// the same, so the reply still counts.
test('another way to the same shop, found meanwhile, takes nothing away', async () => {
  let way = 'lan|http://host';
  const { requests } = openPanels('', { posProductMetadataCacheKey: () => `7|${way}|1` });
  services.resetProductPromotionCard('edit', barcode);
  way = 'remote|https://server';
  await requests[0]?.answer(directory([{ ...offer, barcode }]));
  expect(isShown(card)).toBe(true);
});

test('who may change an offer opens it from here, and sees it anew once it is saved', async () => {
  const { requests, said } = openPanels();
  const openOffer = vi.fn(async (_id: string, _host: Element | null, _onSaved: () => unknown) => {});
  window.VarnoOpenProductPromotion = openOffer;
  services.resetProductPromotionCard('edit', barcode);
  const reply = directory([
    { ...offer, barcode },
    { ...offer, barcode, editable: false },
  ]);
  await requests[0]?.answer(reply);
  const [key, locked] = document.querySelectorAll<HTMLButtonElement>(`${card} button`);
  expect([key?.disabled, locked?.disabled]).toEqual([false, true]);

  key?.click();
  expect(openOffer).toHaveBeenCalledWith('4', element('#posProductEditor'), expect.any(Function), {
    directory: reply,
    scope: '7',
  });
  // The callback reads the offers again while the product is still shown, which makes the second
  // request. Once product 222 has the editor, the same callback asks for nothing.
  openOffer.mock.lastCall?.[2]();
  expect(requests).toHaveLength(2);
  showProduct('222');
  openOffer.mock.lastCall?.[2]();
  expect(requests).toHaveLength(2);

  openOffer.mockRejectedValueOnce(new Error(''));
  // A disabled button ignores click(), so the second press has to wait until the first opening has
  // released it.
  await vi.waitFor(() => expect(key?.disabled).toBe(false));
  key?.click();
  await vi.waitFor(() => expect(said).toEqual(['活动读取失败，请重试']));
});
