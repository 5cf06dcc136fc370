import { cartPricing } from '../../client/core/cart-prices/cart.ts';
import { largestCart, wronglyPriced } from '../../client/core/cart-prices/random-carts-under-test.ts';
import { seedOfRun } from '../../journeys/faults.ts';
import { type Figure, median } from './figures.ts';

const carts = 100_000;

/** Whether the till charges to the cent what exact fractions say, and how long the cashier waits for it. */
export async function measurePrices(): Promise<Figure[]> {
  const wrong = wronglyPriced(seedOfRun(), carts);
  for (const cart of wrong.slice(0, 10)) console.error(cart);
  if (wrong.length) process.exitCode = 1;
  const lines = largestCart();
  const times = Array.from({ length: 50 }, () => {
    const started = performance.now();
    cartPricing(lines);
    return performance.now() - started;
  });
  return [
    { name: `of ${carts} carts, wrong by a cent or more`, value: wrong.length, unit: '', aim: '0' },
    { name: `${lines.length} lines under 300 offers`, value: median(times), unit: 'ms', aim: 'less than 16' },
  ];
}
