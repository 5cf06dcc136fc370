/*
 * Lets the user choose a main product and a companion, and set how many companions go with each
 * main piece and at what price. Both slots share one picker, which moves into the slot being
 * served; `served` remembers which one receives the next choice. A slot keeps its barcode in an
 * input field, and the input events bubbling up from there redraw the heading and recalculate the
 * sum. `read` checks the choices and returns the terms.
 */
import type { PromotionRule } from '../../../contract/promotions';
import { money } from '../../ui/numbers/amounts';
import type { PromotionProduct } from '../inner-services';
import { findPromotionConflict } from '../kit/activities';
import { createKitButton, createLabelledField, fieldNumber } from '../kit/fields';
import { createProductFacts } from '../kit/product-facts';
import type { PromotionCatalogProduct } from '../lists';
import { createProductPicker } from '../picker/picker';
import { showPromotionConflict } from './conflict';
import type { ActivityTerms, EditorFrame } from './frame';
import { createPaidLine } from './paid-line';

/** One of the two products that belong together. */
interface Slot {
  readonly name: string;
  readonly box: HTMLElement;
  readonly select: HTMLButtonElement;
  barcode(): string;
  take(barcode: string): void;
}

function createSlot(frame: EditorFrame, name: string, fieldName: string, barcode = ''): Slot {
  const { fields, products } = frame;
  const box = document.createElement('section');
  box.className = 'promo-product promo-slot';
  const heading = document.createElement('h3');
  const select = createKitButton('');
  const priceOf = (code: string): number | null => products.find(code).retailPrice;
  box.append(heading);
  const facts = createProductFacts(box, { fieldName, barcode, priceOf });
  // This field is the only place where the slot keeps its barcode, so a slot can't work without
  // it.
  const input = facts.querySelector('input');
  if (!input) throw new Error('The product has no field.');
  box.append(select);
  fields.append(box);

  const draw = (): void => {
    const { name: product, size } = products.find(input.value);
    const kind = document.createElement('small');
    kind.textContent = name;
    heading.replaceChildren(kind, ' ', input.value ? `${product} ${size}` : '尚未选择');
    facts.hidden = !input.value;
    select.textContent = `${input.value ? '更换' : '添加'}${name}`;
  };
  draw();
  input.addEventListener('input', draw);
  return {
    name,
    box,
    select,
    barcode: () => input.value,
    take(code) {
      // Setting a value from code fires no event, so one is sent by hand. It redraws this slot and
      // bubbles to `fields`, where the sum paid is updated.
      input.value = code;
      input.dispatchEvent(new Event('input', { bubbles: true }));
    },
  };
}

/** Whoever buys one product gets another for less. */
export function createBoundTerms(
  frame: EditorFrame,
  rule: PromotionRule | undefined,
  product: PromotionProduct | undefined,
): ActivityTerms {
  const { editor, fields, weekdays, products } = frame;
  // An existing rule goes before the product the editor was opened from.
  const main = createSlot(frame, '主商品', 'barcode', rule?.barcode ?? product?.barcode);
  const companion = createSlot(frame, '搭配商品', 'related_barcode', rule?.related_barcode);
  const slots = [main, companion] as const;
  // Coming from a product, the main slot is already filled, so the companion is asked for first.
  let served = main.barcode() ? companion : main;

  // Returns whether the product was taken. Conflicts with other activities are checked first, then
  // whether the other slot holds the same product; choosing again what the served slot already has
  // is allowed. It uses `picker` and `select`, declared further down, so it can't run until the
  // setup below is done.
  const choose = ({ barcode }: PromotionCatalogProduct): boolean => {
    const conflict = findPromotionConflict([barcode], frame.ruleId());
    if (conflict) showPromotionConflict(conflict);
    else if (slots.some((slot) => slot !== served && slot.barcode() === barcode))
      frame.say('主商品和搭配商品不能是同一件');
    else {
      frame.say('');
      served.take(barcode);
      picker.close();
      frame.suggestName(products.find(barcode).name);
      // After the main product the picker moves straight on to an empty companion; with both
      // filled it stays closed.
      if (!companion.barcode()) select(companion);
      return true;
    }
    return false;
  };
  const picker = createProductPicker(editor, fields, weekdays, () => slots.map((slot) => slot.barcode()), choose);
  // The two slot buttons open the picker instead of its own trigger.
  picker.trigger.remove();
  const caption = document.createElement('p');
  caption.className = 'preview-bound-picker-caption';
  picker.element.prepend(caption);
  picker.element.id = 'promotionBoundPicker';

  const select = (slot: Slot): void => {
    if (fields.inert) return;
    // A second press on the button of the open slot closes the picker.
    if (slot === served && !picker.element.hidden) {
      picker.close();
      return;
    }
    // Set before the picker opens, because `choose` puts the product into whichever slot is served
    // at that moment.
    served = slot;
    caption.textContent = `选择${slot.name}`;
    // Appending moves the one picker element out of the other slot; it isn't copied.
    slot.box.append(picker.element);
    picker.open(slot.select);
  };
  for (const slot of slots) {
    slot.select.setAttribute('aria-controls', picker.element.id);
    slot.select.addEventListener('click', () => select(slot));
  }

  const line = document.createElement('div');
  line.className = 'promo-terms';
  const wholePieces = { min: '1', step: '1' };
  const quantity = createLabelledField(
    line,
    '每件主商品可搭配的数量',
    'bound_quantity',
    'number',
    rule?.bound_quantity ?? 1,
    wholePieces,
  );
  const price = createLabelledField(line, '搭配商品单价（$）', 'bound_price', 'amount', rule?.bound_price);
  const paid = createPaidLine(line, '各买一件共付');
  fields.append(line);
  const showPaid = (): void => {
    const { retailPrice } = products.find(main.barcode());
    // One piece of each: a main product of 1000 with a companion at 600 makes 1600. An unknown
    // regular price turns the sum into NaN, which is passed on as null.
    const sum = (retailPrice ?? Number.NaN) + fieldNumber(price);
    paid.value = money(Number.isFinite(sum) ? sum : null);
    const regular = products.find(companion.barcode()).retailPrice;
    const isDearer = regular !== null && fieldNumber(price) > regular;
    // The empty text lifts an earlier complaint; without it the field would stay invalid after
    // being corrected. Where the regular price is unknown, there is no upper limit.
    price.setCustomValidity(isDearer ? `搭配价不能高于原价 ${money(regular)}` : '');
  };
  // Run once for the values filled in at the start, then again for each input within `fields`.
  showPaid();
  fields.addEventListener('input', showPaid);

  return {
    read() {
      const [barcode, related_barcode] = [main.barcode(), companion.barcode()];
      if (!barcode) throw new Error('请先选择主商品');
      if (!related_barcode) throw new Error('请先选择搭配商品');
      // Checked again although `choose` refuses this, because barcodes filled in from a rule or
      // product at the start don't pass through it.
      if (barcode === related_barcode) throw new Error('主商品和搭配商品不能是同一件');
      return {
        type: 'bound',
        barcode,
        related_barcode,
        bound_quantity: fieldNumber(quantity),
        bound_price: fieldNumber(price),
      };
    },
    begin: () => select(served),
  };
}
