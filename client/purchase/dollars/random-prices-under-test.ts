import { Chance } from '../../core/chance-under-test';
import { Fraction } from '../../core/prices/exact-under-test';
import { convert, decimal, format, input, stored } from './arithmetic';

/** Dollar prices as people type them, held against a slow reckoning in exact fractions. */

/** As it is typed here: "1.234,5", sometimes without its points. */
function typed(chance: Chance, most: number, decimals: number): string {
  const whole = chance.whole(0, chance.oneOf([0, 9, 99, most]));
  const fraction = String(chance.whole(0, 10 ** decimals - 1))
    .padStart(decimals, '0')
    .slice(0, chance.whole(0, decimals));
  const text = chance.happens(3) ? String(whole) : String(whole).replace(/\B(?=(\d{3})+$)/g, '.');
  return fraction ? `${text},${fraction}` : text;
}

const plain = (text: string): string => text.replaceAll('.', '').replace(',', '.');

interface RandomPrice {
  cost: string;
  carton: string;
  quantity: string;
  rate: string;
  source: 'unit' | 'carton';
}

function randomPrice(seed: number): RandomPrice {
  const chance = new Chance(seed);
  return {
    cost: typed(chance, 99_999, 3),
    carton: typed(chance, 999_999, 3),
    quantity: chance.happens(5) ? typed(chance, 50, 4) : String(chance.whole(1, 144)),
    rate: typed(chance, 99_999, 2),
    source: chance.oneOf(['unit', 'carton']),
  };
}

/** In cents; null where there is nothing to divide by. */
function plainCents({ cost, carton, quantity, rate, source }: RandomPrice): (bigint | null)[] {
  const pesos = (dollars: Fraction): bigint => dollars.times(plain(rate)).times(100).roundHalfUp();
  const pieces = Fraction.of(plain(quantity));
  const perCarton = pieces.compare(0) > 0 ? Fraction.of(plain(carton)).over(pieces) : null;
  const unit = source === 'unit' ? Fraction.of(plain(cost)) : perCarton;
  return [unit && pesos(unit), pesos(Fraction.of(plain(carton)))];
}

function reckonedCents(price: RandomPrice): (bigint | null)[] {
  const { source, ...texts } = price;
  const [cost, carton, quantity, rate] = [texts.cost, texts.carton, texts.quantity, texts.rate].map(input);
  if (!cost || !carton || !quantity || !rate) throw new Error(`Unreadable: ${JSON.stringify(price)}`);
  const { costARS, cartonARS } = convert({ cost, carton, quantity, rate, source });
  return [costARS, cartonARS].map((pesos) => {
    const text = decimal(pesos, 2);
    return text === null ? null : Fraction.of(text).times(100).roundDown();
  });
}

/** What is saved shows the same digits when the product is opened again, and is saved the same. */
function comesBack(text: string): boolean {
  const saved = decimal(input(text));
  const shown = format(stored(saved), 3);
  return plain(shown) === saved && decimal(input(shown)) === saved;
}

/** Prices that come to other cents than by the slow reckoning, each with the seed that draws it again. */
export function wronglyConverted(firstSeed: number, prices: number): string[] {
  const wrong: string[] = [];
  for (let seed = firstSeed; seed < firstSeed + prices; seed += 1) {
    const price = randomPrice(seed);
    const [is, should] = [reckonedCents(price), plainCents(price)].map(String);
    if (is !== should) wrong.push(`SEED=${seed} ${JSON.stringify(price)}: ${is} for ${should}`);
    else if (!comesBack(price.cost) || !comesBack(price.carton)) wrong.push(`SEED=${seed} doesn't come back as saved`);
  }
  return wrong;
}
