import { productFieldNames } from '../../core/values/product-field-names';

/** What the editor does by key: the order is that of its settings. */

export interface PosShortcutDefinition {
  /** For a field its name. */
  key: string;
  group: string;
  label: string;
  shortcut: string;
  /** The form field that the cursor goes to. */
  field?: string;
  /** The controls that it works on. */
  targets: string;
  /** The hints that show it. */
  displays: string;
}

function action(key: string, label: string, shortcut: string, targets: string): PosShortcutDefinition {
  return { key, group: '编辑操作', label, shortcut, targets, displays: `[data-pos-shortcut="${key}"]` };
}

function field(key: keyof typeof productFieldNames, group: string, shortcut: string): PosShortcutDefinition {
  const targets = `#posProductEditForm [name="${key}"]`;
  return {
    key,
    group,
    label: productFieldNames[key],
    shortcut,
    field: key,
    targets,
    displays: `[data-pos-shortcut="${key}"]`,
  };
}

export const posShortcutDefinitions: readonly PosShortcutDefinition[] = [
  action('close', '关闭', 'Escape', '#cancelPosProductEditorDesktop'),
  action('print', '是否打印', 'Control+Q', '#posPrintAfterSaveDesktop'),
  action('save', '保存', 'F12', '#savePosProductDesktop'),
  field('name', '基本资料', 'F1'),
  field('additional_info', '基本资料', 'F2'),
  field('specification', '基本资料', 'F3'),
  field('unit_code', '基本资料', 'F4'),
  field('short_name', '基本资料', 'F5'),
  field('category_code', '基本资料', 'F6'),
  field('cost_price', '价格', 'F7'),
  field('profit_percent', '价格', 'F8'),
  field('retail_price', '价格', 'F9'),
  field('carton_price', '价格', 'Control+Z'),
  field('carton_quantity', '价格', 'Alt+Z'),
];

/** Action to key combination. */
export type PosShortcuts = Record<string, string>;

export function defaultPosShortcuts(): PosShortcuts {
  return Object.fromEntries(posShortcutDefinitions.map(({ key, shortcut }) => [key, shortcut]));
}
