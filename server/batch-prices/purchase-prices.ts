/*
 * Turns the purchase prices in one row of a supplier's list into a cost and a carton price in
 * pesos. A row may give them in pesos or in dollars, but not in both. `linked` fills in the
 * missing one of the pair, and `inPesos` or `inDollars` shapes the reply. A row in dollars also
 * yields a purchase record with the dollar prices and the rate.
 */
import { exactly, over, rounded, times } from '../../client/core/prices/decimals';
import type { Purchase } from '../../contract/purchase';
import { invalidInput } from '../requests/errors';
import type { Fields } from '../requests/input';

interface PurchasePrices {
  prices: { cost_price?: number; carton_price?: number };
  /** Given when the row has prices in dollars. */
  purchase?: Purchase;
  warnings: string[];
}

interface Prices {
  cost?: number;
  carton?: number;
}

const most = { min: 0, max: 999_999_999 };

/** What one row of a supplier's list says of the cost, with `rate` pesos for a dollar. */
export function purchasePrices(row: Fields, quantity: number, rate: number): PurchasePrices {
  const pesos = { cost: row.optionalNumber('cost_price', most), carton: row.optionalNumber('carton_price', most) };
  const dollars = { cost: row.optionalNumber('usd_cost', most), carton: row.optionalNumber('usd_carton', most) };
  if (!isGiven(dollars)) return inPesos(linked(pesos, quantity, 4));
  if (isGiven(pesos)) throw invalidInput('美元与比索进货价格请分次导入');
  // Twelve decimals keep the conversion from losing centavos: 10 dollars for a carton of 12 at a
  // rate of 1000 gives 833.33 pesos a piece, where four decimals would give 833.30. The source is
  // decided by what the row itself gave, because `linked` may have filled in the cost.
  return inDollars(linked(dollars, quantity, 12), dollars.cost === undefined ? 'carton' : 'unit', rate);
}

const isGiven = ({ cost, carton }: Prices): boolean => cost !== undefined || carton !== undefined;

/** The one that is missing follows from the other, if it is known how many pieces a carton has. */
function linked({ cost, carton }: Prices, quantity: number, decimals: number): Prices {
  // Without a carton quantity nothing can be derived: a missing price stays undefined, and
  // `inPesos` and `inDollars` deal with that.
  if (quantity <= 0) return { cost, carton };
  const pieces = exactly(quantity);
  if (cost === undefined && carton !== undefined)
    return { cost: rounded(over(exactly(carton), pieces), decimals), carton };
  if (carton === undefined && cost !== undefined)
    return { cost, carton: rounded(times(exactly(cost), pieces), decimals) };
  return { cost, carton };
}

function inPesos({ cost, carton }: Prices): PurchasePrices {
  const isCartonAlone = cost === undefined && carton !== undefined;
  return {
    prices: {
      ...(cost === undefined ? {} : { cost_price: cost }),
      ...(carton === undefined ? {} : { carton_price: carton }),
    },
    warnings: isCartonAlone ? ['没有箱规，只改整箱价，成本价不变。'] : [],
  };
}

function inDollars({ cost, carton }: Prices, cost_source: 'unit' | 'carton', rate: number): PurchasePrices {
  // Happens when the row gives a carton price alone and no carton quantity is known.
  if (cost === undefined) throw invalidInput('没有箱规，无法从美元整箱价算出成本价。');
  const toPesos = (dollars: number): number => rounded(times(exactly(dollars), exactly(rate)), 2);
  return {
    prices: { cost_price: toPesos(cost), ...(carton === undefined ? {} : { carton_price: toPesos(carton) }) },
    purchase: {
      currency: 'USD',
      cost_usd: String(cost),
      carton_usd: carton === undefined ? null : String(carton),
      rate: String(rate),
      use_shared: false,
      rate_version: '',
      cost_source,
    },
    warnings: [],
  };
}
