/*
 * Turns category records into the markup of the list, without touching the panel's state.
 * categoryTree draws a foldable block for each first-level category with its children inside, then
 * the categories whose parent isn't in the list. Both kinds of row share line for their text and
 * buttons. The data attributes are the link to the other files: clicks, dragging and focus find
 * rows and buttons by them, so a change here must be made there too.
 */
import type { CategoryRecord } from '../../../contract/catalog';
import { html, type Markup, rawHtml } from '../../core/dom';
import { blank } from '../../ui/look/blank';
import { icon } from '../../ui/look/icons';
import { percentage } from '../../ui/numbers/amounts';
import { childrenOf, isFirstLevel, legacyKeyOf, orphansOf, siblingsOf } from './tree';

export function categoryTree(
  records: readonly CategoryRecord[],
  unfolded: ReadonlySet<string>,
  emptyMessage: string,
): Markup {
  if (records.length === 0) return html`<li>${blank('blank', emptyMessage || '当前数据库还没有分类')}</li>`;
  const orphans = orphansOf(records);
  // Unfolded ids are kept as text, so the id is turned into text before the lookup.
  return html`${records.filter(isFirstLevel).map((category) => block(records, category, unfolded.has(String(category.id))))}
    ${orphans.length > 0 && html`<li class="category-orphans">一级分类已不在的分类</li>`}
    ${orphans.map((orphan) => item(records, orphan))}`;
}

/**
 * The children are in the markup even when folded, only hidden. The id of their list must equal
 * the button's aria-controls.
 */
function block(records: readonly CategoryRecord[], category: CategoryRecord, isUnfolded: boolean): Markup {
  const children = childrenOf(records, category);
  const list = `categoryChildren-${category.id}`;
  const fold = html`<button class="key bare dense category-fold" type="button" data-fold aria-expanded="${isUnfolded}" aria-controls="${list}">
    <span>${children.length} 个二级分类</span><span class="fold-toggle">${rawHtml(icon('down', 'small'))}</span></button>`;
  return html`<li class="category-block" data-category-row="${category.id}">
    ${line(records, category, fold)}
    <ul class="category-children" id="${list}" ${!isUnfolded && rawHtml('hidden')}>
      ${children.length > 0 ? children.map((child) => item(records, child)) : html`<li class="note">没有二级分类</li>`}
    </ul>
  </li>`;
}

const item = (records: readonly CategoryRecord[], category: CategoryRecord): Markup =>
  html`<li data-category-row="${category.id}">${line(records, category)}</li>`;

function line(records: readonly CategoryRecord[], category: CategoryRecord, fold?: Markup): Markup {
  const { id, name } = category;
  // The mark holds whole attributes and therefore goes in raw; each is a literal of this function,
  // while names from records are passed as ordinary values.
  const button = (classes: string, label: string, sign: string, mark: string): Markup =>
    html`<button class="key bare ${classes}" type="button" aria-label="${label}" title="${label}" data-category-id="${id}" ${rawHtml(mark)}>${sign}</button>`;
  // The grip has data-move 0, so a plain click on it is no step. Its data-category-grip is the
  // handle that startDragging names.
  return html`<div class="category-line">
    <div class="category-text">
      <b>${name}</b>
      <small>${place(records, category)}</small>
      <small>${description(category)}</small>
    </div>
    ${fold}
    <span class="category-moves">
      ${button('', '上移', '↑', 'data-move="-1"')}
      ${button('', '下移', '↓', 'data-move="1"')}
      ${button('', `拖动排序 ${name}`, '⠿', 'data-move="0" data-category-grip')}
    </span>
    ${button('category-edit', `修改 ${name}`, '⚙', 'data-edit')}
  </div>`;
}

/**
 * Counts from 1 among the siblings in list order: with juice and water below one category, water
 * with the key '2:01:b' reads as place 2, code b. indexOf compares objects, so the category must
 * come from these same records. Without a readable key there is no text.
 */
function place(records: readonly CategoryRecord[], category: CategoryRecord): string {
  const key = legacyKeyOf(category);
  return key ? `第 ${siblingsOf(records, category).indexOf(category) + 1} 位 · 编号 ${key.code}` : '';
}

function description({ tax_rate_bp = 0, default_profit_percent: profit, sync_state }: CategoryRecord): string {
  // 2100 basis points are shown as 21 percent, and a missing rate as 0.
  const parts = [`税率 ${percentage(tax_rate_bp / 100)}`];
  // Undefined means the profit isn't known here and is left out; null is known to be unset and is
  // shown as such.
  if (profit !== undefined) parts.push(`利润 ${profit === null ? '未设置' : percentage(profit)}`);
  if (sync_state && sync_state !== 'synced') parts.push('待核对同步');
  return parts.join(' · ');
}
