/*
 * Turns the draft of a new product into the words and keys of its card, without touching the page
 * or the draft. Whether the product is confirmed is asked first: a confirmed draft is described by
 * the steps it still lacks, another one by its status. Stage, notes and keys follow that same
 * order, so they agree with each other. What was typed comes out as label and value pairs, from
 * the product's own fields on one side and from its details and printer on the other.
 */
import type { PosProductMetadata } from '../../../contract/editor';
import { isMissing } from '../../core/values/missing-value';
import type { IconName } from '../../ui/look/icons';
import { quantity } from '../../ui/numbers/amounts';
import { offlineProductFieldLabel } from '../field-labels';
import { canSync, isConfirmed, stepsLeft } from '../new-product-journal/standing';
import type { NewProductStep, OfflineNewProductDraft } from '../new-products/services';
import { shownValue } from '../shown-values';

/** How far a new product has come, what it still lacks, and what its user can do about it, in plain words. */

type Draft = OfflineNewProductDraft;

/**
 * The type below is derived from this list, so a new action is added here once. The card builds
 * each button's data attribute from the action's name.
 */
export const newProductActions = ['edit', 'discard', 'sync', 'continue', 'skip', 'check', 'compare'] as const;
export type NewProductAction = (typeof newProductActions)[number];

export interface NewProductKey {
  action: NewProductAction;
  text: string;
}

interface Stage {
  label: string;
  look: 'wait' | 'bad';
  icon: IconName;
}

const stages: Record<Draft['status'], Stage> = {
  pending: { label: '待同步', look: 'wait', icon: 'history' },
  unknown: { label: '结果待确认', look: 'wait', icon: 'help' },
  conflict: { label: '条码已被占用', look: 'bad', icon: 'warn' },
  synced: { label: '已同步', look: 'wait', icon: 'check' },
};
/**
 * This is no status of its own: a draft gets it by being confirmed, whatever its status says.
 */
const halfDone: Stage = { label: '商品已建，资料待核对', look: 'wait', icon: 'refresh' };

export const stageOf = (draft: Draft): Stage => (isConfirmed(draft) ? halfDone : stages[draft.status]);

/** Nobody knows whether the database has it. */
export const isUnclear = (draft: Draft): boolean => draft.status === 'unknown' && !isConfirmed(draft);

/** What one key can send, all together. */
export const isWaiting = (draft: Draft): boolean => canSync(draft) || isUnclear(draft);

/**
 * Names just the details that were filled in: a Chinese name and a net quantity give “中文商品名、净含量”.
 * If none of the three is there, a general word keeps the note and the skip key from naming
 * nothing.
 */
function detailNames({ details }: Draft): string {
  const { supplierIntent, supplier_name, net_quantity, chinese_name } = details ?? {};
  const names = [
    chinese_name && '中文商品名',
    (supplier_name || supplierIntent) && '供应商',
    net_quantity && '净含量',
  ].filter(Boolean);
  return names.join('、') || '附加资料';
}

const stepNames: Record<NewProductStep, (draft: Draft) => string> = {
  details: detailNames,
  image: () => '照片',
  finish: () => '价签',
};

export const stepName = (draft: Draft): string => {
  // Only the first step left counts here, so the skip key names one step at a time, while notesOf
  // names them all.
  const [step] = stepsLeft(draft);
  return step ? stepNames[step](draft) : '';
};

/** What stands between the product and its place in the database. */
export function notesOf(draft: Draft): string[] {
  const { status, reason = '' } = draft;
  if (isConfirmed(draft)) {
    const missing = stepsLeft(draft).map((step) => stepNames[step](draft));
    // With no steps left the first entry is empty and is filtered out, so a bare reason stands
    // alone and a draft without one has no notes.
    return [missing.length > 0 ? `电脑里还差：${missing.join('、')}` : '', reason].filter(Boolean);
  }
  const unanswered = '没有收到电脑的答复，可能已经建好了。点“核对”就知道，不会重复新建。';
  return [status === 'unknown' ? unanswered : '', reason].filter(Boolean);
}

export function keysOf(draft: Draft): NewProductKey[] {
  if (isConfirmed(draft)) {
    const left = stepName(draft);
    // Skipping is offered only while a step is left; continuing is offered either way.
    return [
      ...(left ? [{ action: 'skip', text: `不补${left}` } as const] : []),
      { action: 'continue', text: '继续同步' },
    ];
  }
  // An unknown draft can only be checked: discarding or editing it would be wrong while the
  // database may already have the product.
  const keys: Record<Draft['status'], NewProductKey[]> = {
    pending: [
      { action: 'discard', text: '放弃' },
      { action: 'edit', text: '修改' },
      { action: 'sync', text: '同步' },
    ],
    unknown: [{ action: 'check', text: '核对' }],
    conflict: [
      { action: 'discard', text: '放弃' },
      { action: 'compare', text: '核对' },
    ],
    synced: [],
  };
  return keys[draft.status];
}

/** They stand elsewhere on the card, or aren't the user's. */
const notListed = new Set([
  ...['barcode', 'name', 'specification', 'unit_code', 'category_code', 'retail_price', 'cost_price', 'profit_percent'],
  ...['supplier_selection', 'confirm_negative_stock', 'expected_category_snapshot', 'category_snapshot_required'],
  ...['is_disabled', 'print_label'],
]);

/**
 * In a product with a legacy_note field, additional_info holds the Chinese name and is labelled
 * so; otherwise it gets its usual label.
 */
function labelOf(field: string, isLegacy: boolean): string {
  if (field === 'additional_info' && isLegacy) return '中文商品名';
  return { inventory_delta: '初始库存', inventory_reason: '库存原因' }[field] ?? offlineProductFieldLabel(field);
}

export interface CardLine {
  label: string;
  value: string;
}

/** Every field that was filled in and doesn't stand elsewhere on the card. */
export function furtherFieldsOf({ product }: Draft, lists: PosProductMetadata | null): CardLine[] {
  // The field's presence decides, not its value: an empty legacy_note changes the label too.
  const isLegacy = 'legacy_note' in product;
  // Lines follow the order of the product's fields. A starting stock of '1200.5' becomes a number
  // first and is shown as 1.200,5; other values go through shownValue, which also gets the
  // category.
  return Object.entries(product)
    .filter(([field, value]) => !notListed.has(field) && !isMissing(value))
    .map(([field, value]) => ({
      label: labelOf(field, isLegacy),
      value:
        field === 'inventory_delta'
          ? quantity(Number(value), { atMost: 4 })
          : shownValue(field, value, lists, product.category_code),
    }));
}

const printers = { none: '', bluetooth: '建好后用蓝牙打印价签', computer: '建好后在电脑上打印价签' };

export function detailLinesOf({ details, editorAction }: Draft): CardLine[] {
  // Details and intent may be null as well as absent, which a default in the pattern alone
  // wouldn't catch.
  const { supplierIntent: intent, supplier_name = '', net_quantity, net_unit, chinese_name = '' } = details ?? {};
  const { selection, query = '', item_code = '' } = intent ?? {};
  // The order here is the order on the card. A chosen supplier is shown by code and name and
  // outranks the typed query. A net quantity of '1000' with the unit g reads “1.000 g”.
  const lines = {
    中文商品名: chinese_name,
    供应商: selection ? `${selection.code} ${selection.name}`.trim() : query,
    供方货号: item_code,
    供应商名称: supplier_name,
    净含量: net_quantity ? `${quantity(Number(net_quantity), { atMost: 10 })} ${net_unit ?? ''}` : '',
    价签: printers[editorAction?.target ?? 'none'],
  };
  // Empty values lose their line, so the card has no label without content.
  return Object.entries(lines).flatMap(([label, value]) => (value ? [{ label, value }] : []));
}
