/*
 * Draws the rows of keys and reads them back from the page. Between keyRow and collectRows the
 * inputs themselves hold what was typed; no copy is kept here.
 */
import type { CategoryShortcut, CategoryShortcutConfig } from '../../../contract/catalog';
import { html, type Markup, rawHtml } from '../../core/dom';
import { icon } from '../../ui/look/icons';
import { keyForm } from './parse';

type Assignment = Pick<CategoryShortcut, 'key' | 'category_id'>;

/**
 * Category 0 matches no real category, so the row starts on the empty choice, and collectRows
 * refuses it until one is chosen.
 */
export const emptyRow = { key: '', category_id: 0 };

export function keyRow({ key, category_id }: Assignment, categories: CategoryShortcutConfig['categories']): Markup {
  const options = categories.map(
    ({ id, name }) => html`<option value="${id}" ${id === category_id && rawHtml('selected')}>${name}</option>`,
  );
  return html`<li class="till-key-row">
    <input class="box" name="key" value="${key}" maxlength="1" autocomplete="off" autocapitalize="characters" aria-label="快捷键" placeholder="A">
    <select class="box" name="category_id" aria-label="分类"><option value="">请选择分类</option>${options}</select>
    <button class="key bare icon-only" type="button" data-remove-key aria-label="删除这一行">${rawHtml(icon('trash'))}</button>
  </li>`;
}

/** What the rows say, in their order. Fails with what is wrong. */
export function collectRows(list: Element): Assignment[] {
  // The empty choice becomes 0 and a missing select NaN; neither is greater than 0, so both fail
  // the check below.
  const rows = [...list.querySelectorAll('.till-key-row')].map((row) => ({
    key: (row.querySelector('input')?.value ?? '').trim().toUpperCase(),
    category_id: Number(row.querySelector('select')?.value),
  }));
  // A list without rows passes and gives an empty array.
  const isWhole = rows.every(({ key, category_id }) => keyForm.test(key) && category_id > 0);
  if (!isWhole) throw new Error('每一行都要有快捷键（一个字母，或 / * [ ]）和分类。');
  // A set keeps each key once: A, B, A leaves 2 of 3 rows and is refused. The keys are already in
  // capitals, so "a" and "A" count as the same.
  if (new Set(rows.map(({ key }) => key)).size < rows.length) throw new Error('有重复的快捷键，请改成不同的。');
  return rows;
}
