/*
 * Turns the categories of a storage report into elements for the panel. `drawCategory` builds a
 * folding block and fills it page by page; an item becomes either a row with a checkbox or a
 * folding breakdown of its parts. The checkbox carries the item's id in `data-storage-id`, which
 * the panel reads back when something is ticked.
 */
import type { StorageCategory, StorageItem, StoragePart } from '../../../contract/local-storage';
import { html, type Markup, rawHtml, setHtml } from '../../core/dom';
import { deviceTime } from '../../ui/dates/values';
import { icon } from '../../ui/look/icons';
import { count } from '../../ui/numbers/amounts';
import { formatStorageBytes } from './sizes';

/** Names and paths come from the device: `html` shows them as the text that they are. */

const pageSize = 100;

const files = (number: unknown): string => `${count(Number(number) || 0)} 个文件`;

export function drawCategory(category: Partial<StorageCategory>): HTMLElement {
  const { title = '其他', file_count, bytes, items = [] } = category;
  const block = document.createElement('details');
  block.className = 'storage-category';
  setHtml(
    block,
    html`<summary><span>${title}<small>${files(file_count)}</small></span><b class="storage-size">${formatStorageBytes(bytes)}</b></summary>`,
  );
  // Bytes without items mean that the details are lacking, not the files: 2048 bytes and no items
  // gives the first note, 0 or missing bytes the second.
  if (items.length === 0) {
    const note = document.createElement('p');
    note.className = 'storage-note';
    note.textContent = Number(bytes) ? '没有取得这一类的文件明细。' : '这一类没有文件。';
    block.append(note);
  } else block.append(...drawPages(items));
  return block;
}

function drawPages(items: readonly StorageItem[]): HTMLElement[] {
  const list = document.createElement('div');
  list.className = 'storage-files';
  const more = document.createElement('button');
  more.type = 'button';
  more.className = 'key storage-more';
  more.textContent = '显示更多';
  let shown = 0;
  // Appends the next rows instead of drawing the list anew, so ticks on earlier pages stay. With
  // 250 items `shown` goes 100, 200, 300, and the button hides at 300.
  const showNext = (): void => {
    const page = items.slice(shown, shown + pageSize).map((item) => drawItem(item).text);
    list.insertAdjacentHTML('beforeend', page.join(''));
    shown += pageSize;
    more.hidden = shown >= items.length;
  };
  more.addEventListener('click', showNext);
  // The first page is drawn at once; this also hides the button when 100 items or fewer leave
  // nothing more to show.
  showNext();
  return [list, more];
}

function drawItem(item: StorageItem): Markup {
  // Only `drawFile` gives a checkbox, so an item that can be deleted stays a row even if it has
  // parts.
  return !item.deletable && item.parts?.length ? renderStorageGroup(item, item.parts) : drawFile(item);
}

function drawFile({
  id,
  name,
  bytes,
  deletable,
  reason,
  modified_at,
  kind_label,
  location_label,
}: StorageItem): Markup {
  // Empty facts are dropped before joining, so no separator is left dangling.
  const facts = [kind_label, shownTime(modified_at), location_label].filter(Boolean).join(' · ');
  const fallback = deletable ? '可以删除。' : '正在使用，先保留。';
  return html`<label class="storage-file">
    <span class="tick"><input type="checkbox" data-storage-id="${id}"${!deletable && rawHtml(' disabled')}><i>${rawHtml(icon('check'))}</i></span>
    <span class="storage-file-info"><b>${name}</b>${facts && html`<small>${facts}</small>`}<small>${reason || fallback}</small></span>
    <span class="storage-file-size">${formatStorageBytes(bytes)}</span>
  </label>`;
}

function shownTime(instant: string | undefined): string {
  // A missing instant becomes NaN and so an invalid date, like an unreadable one; both give an
  // empty text, which `drawFile` filters out.
  const time = new Date(instant ?? Number.NaN);
  return Number.isNaN(time.getTime()) ? '' : deviceTime(time).slice(0, 16).replace('T', ' ');
}

function renderStorageGroup(item: StorageItem, parts: readonly StoragePart[]): Markup {
  // Sorting works in place, so a copy is sorted and the report keeps its order.
  const sorted = [...parts].sort((one, other) => other.bytes - one.bytes);
  return html`<details class="storage-breakdown">
    <summary class="storage-file">
      <span class="storage-file-info"><b>${item.name}</b><small>${files(item.file_count)} · 查看占用组成</small></span>
      <span class="storage-file-size">${formatStorageBytes(item.bytes)}</span>
    </summary>
    <div class="storage-parts">
      <p class="storage-note">${item.breakdown_basis || '按文件用途划分。'}</p>
      ${sorted.map(drawPart)}
    </div>
  </details>`;
}

function drawPart({ kind, name, file_count, bytes, reason, largest_files = [] }: StoragePart): Markup {
  // With 3 files and 3 paths the note says that these are all; with 40 files and 5 paths it says
  // that they are the largest 5 of 40.
  const isWhole = Number(file_count) <= largest_files.length;
  const note = isWhole
    ? '全部文件：'
    : `占用最大的 ${largest_files.length} 个文件，共 ${count(Number(file_count) || 0)} 个：`;
  return html`<details class="storage-part" data-storage-kind="${kind || 'other'}">
    <summary><span>${name || '未命名资料'}<small>${files(file_count)}</small></span><b class="storage-size">${formatStorageBytes(bytes)}</b></summary>
    <p class="storage-note">${reason || '正在使用，先保留。'}</p>
    ${
      largest_files.length > 0 &&
      html`<p class="storage-note">${note}</p>${largest_files.map(
        (file) =>
          html`<p class="storage-largest-file"><span>${file.path || '位置未取得'}</span><span>${formatStorageBytes(file.bytes)}</span></p>`,
      )}`
    }
  </details>`;
}
