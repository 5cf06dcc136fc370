import type { PromotionContent, PromotionRule } from '../../../contract/promotions';
import { isPhoneLayout } from '../../ui/phone-layout';
import type { PromotionProduct } from '../inner-services';
import { findPromotionConflict } from '../kit/activities';
import { createIconButton } from '../kit/fields';
import { createProductPicker } from '../picker/picker';
import { showPromotionConflict } from './conflict';
import type { ActivityTerms, EditorFrame } from './frame';
import { createProductRow, type ProductRow } from './product-row';

/** How one type is typed product by product, and sent for all of them. */
export interface TermsByProduct<Terms, Reader extends () => Terms = () => Terms> {
  /**
   * Adds the fields of one product, filled from its rule where there is one. The answer reads them, or throws what the
   * user should mend.
   */
  addFields(row: ProductRow, rule: PromotionRule | undefined): Reader;
  /** The first product's terms stand for the activity too. */
  contentOf(barcode: string, first: Terms, all: Readonly<Record<string, Terms>>): PromotionContent;
  /** How many products an activity can have, where that is bounded. */
  mostProducts?: number;
  /** Sets the same for all products; without it each is typed on its own. */
  applyToAll?(editor: HTMLElement, readers: readonly Reader[]): void;
}

interface Member<Reader> {
  row: ProductRow;
  read: Reader;
}

/** The products of an activity, each with terms of its own, and the search for more. */
export function createTermsByProduct<Terms, Reader extends () => Terms>(
  frame: EditorFrame,
  type: TermsByProduct<Terms, Reader>,
  rules: readonly PromotionRule[],
  product: PromotionProduct | undefined,
): ActivityTerms {
  const { editor, fields, weekdays, actions } = frame;
  const members = new Map<string, Member<Reader>>();
  const count = document.createElement('span');
  count.className = 'preview-product-count';
  count.role = 'status';
  editor.append(count);
  const applyToAll = createIconButton('统一设置', 'bare', 'steps');
  applyToAll.addEventListener('click', () =>
    type.applyToAll?.(
      editor,
      [...members.values()].map(({ read }) => read),
    ),
  );

  const picker = createProductPicker(
    editor,
    fields,
    weekdays,
    () => [...members.keys()],
    ({ barcode }) => {
      const isFull = members.size === type.mostProducts;
      frame.say(isFull ? `一个活动最多${type.mostProducts}种商品` : '');
      if (isFull) return false;
      const conflict = findPromotionConflict([barcode], frame.ruleId());
      if (conflict) showPromotionConflict(conflict);
      else add(barcode);
      return !conflict;
    },
  );
  picker.trigger.before(applyToAll);
  // On the phone it stays in reach, however long the list of products gets.
  if (isPhoneLayout()) actions.prepend(picker.trigger);

  function countMembers(): void {
    count.textContent = members.size ? `共 ${members.size} 款商品` : '还没有商品';
    applyToAll.hidden = !type.applyToAll || members.size < 2;
  }
  function add(barcode: string, rule?: PromotionRule): void {
    const row = createProductRow(frame, barcode, () => {
      members.delete(barcode);
      countMembers();
      picker();
      fields.dispatchEvent(new Event('input', { bubbles: true }));
    });
    members.set(barcode, { row, read: type.addFields(row, rule) });
    row.element.append(row.keys);
    frame.suggestName(frame.products.find(barcode).name);
    picker.element.before(row.element);
    countMembers();
  }
  for (const rule of rules) if (rule.barcode) add(rule.barcode, rule);
  if (product) add(product.barcode);
  countMembers();

  return {
    read() {
      if (picker.isWaiting()) throw new Error('刚输入的商品还在读取，请等它出现再保存');
      const terms = [...members].map(([barcode, member]) => [barcode, readMember(member)] as const);
      const [first] = terms;
      if (!first) throw new Error('请先添加商品');
      return type.contentOf(...first, Object.fromEntries(terms));
    },
    begin() {
      // Whoever comes from a product has chosen it.
      if (members.size === 0) picker.open();
    },
  };
}

function readMember<Terms>({ row, read }: Member<() => Terms>): Terms {
  try {
    return read();
  } catch (error) {
    row.element.scrollIntoView({ block: 'nearest' });
    throw error;
  }
}
