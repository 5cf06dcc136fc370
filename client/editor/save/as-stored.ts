import { round2 } from '../../ui/numbers/argentine-numbers';
import { withCapitals } from './body';

/** How an untouched field reads where the form writes it otherwise than it is stored. */
const readings: Readonly<Record<string, (stored: unknown) => unknown>> = {
  name: (stored) => withCapitals(String(stored ?? '')),
  cost_price: round2,
  product_form: (stored) => stored || 'NORMAL',
};

/** What the form says, but for what only its own way of writing makes different from the product. */
export function asStored<Input extends object>(product: object, input: Input): Input {
  const stored = { ...input };
  for (const [name, reading] of Object.entries(readings)) {
    const before: unknown = Reflect.get(product, name);
    if (name in input && Reflect.get(input, name) === reading(before)) Reflect.set(stored, name, before);
  }
  return stored;
}
