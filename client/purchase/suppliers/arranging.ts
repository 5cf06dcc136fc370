/*
 * Changes the order of the suppliers, by one step or by dragging rows. The screen may show only
 * part of the list, starting at directory.offset, so both ways work out the keys of the whole
 * list. The order is written to this device first, and the list in memory follows only if that
 * worked. A step draws the list anew; a finished drag keeps its rows and only brings the controls
 * up to date.
 */
import { supplierKey } from '../supplier-groups/groups';
import { directory, mayArrangeSuppliers, presentDirectoryPlace } from './directory';
import { readOrder, withArranged, writeOrder } from './order';
import {
  drawSuppliers,
  isListAsDrawn,
  pageOf,
  refreshControls,
  rememberDrawnList,
  shownSuppliers,
  supplierList,
  tellSuppliers,
} from './view';

/** The order of the suppliers: by the arrows, by mouse and finger, and by the arrow keys on a grip. */

const canMove = (): boolean => mayArrangeSuppliers() && (directory.isCopy || !directory.isReading);

/** False when this device can't keep it: then the list stays as it was. */
function arrange(keys: readonly string[]): boolean {
  const { list } = directory;
  if (!list) return false;
  const place = presentDirectoryPlace();
  const isKept = writeOrder(place, list.resource, withArranged(readOrder(place, list.resource), keys));
  if (isKept) {
    const suppliers = new Map(list.items.map((supplier) => [supplierKey(supplier), supplier]));
    // A key that no supplier has gives an empty array, which flatMap drops.
    directory.list = { ...list, items: keys.flatMap((key) => suppliers.get(key) ?? []) };
  }
  tellSuppliers(isKept ? '' : '这台设备的存储空间不够，新的顺序没有保存。', !isKept);
  return isKept;
}

const allKeys = (): string[] => directory.list?.items.map(supplierKey) ?? [];

export function stepSupplier(key: string, step: number): void {
  const keys = allKeys();
  const from = keys.indexOf(key);
  const to = from + step;
  if (!canMove() || from < 0 || to < 0 || to >= keys.length) return;
  // The place counts in the list without the moved key: in a, b, c, d a step of 1 for b leaves a,
  // c, d and puts b at 2, which gives a, c, b, d.
  if (!arrange(keys.toSpliced(from, 1).toSpliced(to, 0, key))) return;
  directory.offset = pageOf(to);
  drawSuppliers();
  const buttons = supplierList()?.querySelectorAll<HTMLButtonElement>(
    `[data-key="${CSS.escape(key)}"] [data-supplier-rank]`,
  );
  const usable = [...(buttons ?? [])].filter((button) => !button.disabled);
  // The cursor goes to the arrow of the same direction, so it can be pressed again. At the end of
  // the list that one may be disabled, and another usable one is taken.
  (usable.find((button) => Number(button.dataset.supplierRank) === step) ?? usable[0])?.focus();
}

function takeOrder(keys: readonly string[]): void {
  const shown = new Set(shownSuppliers().map(supplierKey));
  // Same length, no key twice and none unknown together mean the same rows in another order. With
  // a, b, c on screen, a, a, b has the right length but fails on the repeated key.
  const isComplete =
    keys.length === shown.size && new Set(keys).size === shown.size && keys.every((key) => shown.has(key));
  if (!isListAsDrawn() || !isComplete) {
    drawSuppliers();
    tellSuppliers('供应商名单刚刚更新过，请再调整一次。', true);
    return;
  }
  // Only the part on screen is replaced: with offset 20 and 10 keys, places 20 to 29 change and
  // the rest stays.
  if (!arrange(allKeys().toSpliced(directory.offset, keys.length, ...keys))) {
    drawSuppliers();
    return;
  }
  // The rows stand there already, and the cursor is still on the grip
  rememberDrawnList();
  refreshControls();
}

export function startArrangingSuppliers(): void {
  const list = supplierList();
  const keyOf = ({ dataset }: HTMLElement): string => dataset.key ?? '';
  window.VarnoReorder?.bind(list, {
    row: '.supplier-table-row',
    handle: '[data-supplier-grip]',
    key: keyOf,
    canStart: () => canMove() && isListAsDrawn(),
    onCommit: ({ keys }) => takeOrder(keys),
  });
  window.VarnoReorder?.observeButtons(list, '[data-supplier-rank]', '.supplier-table-row', keyOf);
}
