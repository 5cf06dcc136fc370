import { productFieldKinds } from '../../core/values/product-field-kinds';
import type { EditorInput, EditorInputs } from './services';

/** What a product's copy and the database are compared by, and what the user has changed meanwhile. */

/** In the order in which differences are told. */
const comparedAs = {
  name: 'text',
  ...productFieldKinds,
  similar_code: 'text',
  stock: 'number',
  last_price: 'number',
  after_tax_price: 'number',
  suggested_retail_price: 'number',
  editor_note: 'text',
  editor_supplier_name: 'text',
  net_quantity: 'number',
  net_unit: 'text',
} as const;

export type ComparedField = keyof typeof comparedAs;
export const comparedFields = Object.keys(comparedAs) as readonly ComparedField[];

/** The editor works these out or only tells them: nobody types them. */
const toldFigures: readonly string[] = ['stock', 'last_price', 'after_tax_price', 'suggested_retail_price'];
export const isToldFigure = (name: string): boolean => toldFigures.includes(name);

/**
 * A product opens with the cursor in one of its prices, and Enter leads through the others: what is typed while the
 * database answers is typed here. They stay together, since each follows from the rest.
 */
const typedWhileChecking: readonly string[] = ['retail_price', 'cost_price', 'carton_price', 'profit_percent'];
export const survivesReplacement = (name: string): boolean => typedWhileChecking.includes(name);

function comparable(field: ComparedField, value: unknown): string | number {
  const text = String(value ?? '').trim();
  if (comparedAs[field] === 'text' || text === '') return text;
  const number = Number(text);
  return Number.isFinite(number) ? number : text;
}

/** Only fields that both sides hold can differ. */
export function differences(base: object, latest: object): ComparedField[] {
  const [before, now] = [new Map(Object.entries(base)), new Map(Object.entries(latest))];
  return comparedFields.filter(
    (field) =>
      before.has(field) && now.has(field) && comparable(field, before.get(field)) !== comparable(field, now.get(field)),
  );
}

type SameInput = (name: string, one: EditorInput, other: EditorInput) => boolean;

const isWrittenAlike = (one: EditorInput | undefined, other: EditorInput | undefined): boolean =>
  JSON.stringify(one) === JSON.stringify(other);

/** The inputs that no longer stand as they stood. A number may be written in more than one way. */
export function localChanges(initial: EditorInputs, now: EditorInputs, isSame: SameInput = () => false): EditorInputs {
  return Object.fromEntries(
    Object.entries(now).filter(([name, input]) => {
      const before = initial[name];
      return !isWrittenAlike(before, input) && !(before !== undefined && isSame(name, before, input));
    }),
  );
}
