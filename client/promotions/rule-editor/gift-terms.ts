/*
 * Gives each product of a buy-and-get activity its two quantities and shows the average price that
 * results. The fields of a product return a reader, and the contents of all readers end up
 * together in one request.
 */
import { money } from '../../ui/numbers/amounts';
import { buyGetAveragePrice } from '../kit/average';
import { createLabelledField } from '../kit/fields';
import type { TermsByProduct } from './by-product';
import { createPaidLine } from './paid-line';

interface GiftTerms {
  buy_quantity: number;
  gift_quantity: number;
}

/**
 * As limits of a number field these allow 1, 2 and 3, but not 0 or 1.5.
 */
const wholePieces = { min: '1', step: '1' };

/** So many are paid, and so many come on top. */
export const giftTerms: TermsByProduct<GiftTerms> = {
  addFields({ element, retailPrice }, rule) {
    const line = document.createElement('div');
    line.className = 'promo-terms';
    const buy = createLabelledField(line, '买几件', 'buy_quantity', 'number', rule?.buy_quantity, wholePieces);
    const gift = createLabelledField(line, '送几件', 'gift_quantity', 'number', rule?.gift_quantity, wholePieces);
    const average = createPaidLine(line, '均价');
    element.append(line);
    const showAverage = (): void => {
      // Asks for the retail price each time, as it may change while the editor is open. At 200,
      // two paid and one free give 133,33.
      average.value = money(buyGetAveragePrice(retailPrice(), buy.valueAsNumber, gift.valueAsNumber));
    };
    showAverage();
    // Listens on the whole product, so an input event from any field inside it recalculates.
    element.addEventListener('input', showAverage);
    return () => ({ buy_quantity: buy.valueAsNumber, gift_quantity: gift.valueAsNumber });
  },
  // The first product's quantities also stand at the top level, beside the map of all by barcode.
  contentOf: (barcode, first, all) => ({ type: 'buy_get', barcode, ...first, product_quantities: { ...all } }),
};
