/*
 * Reads the differences between labels and sales page by page, draws them, and records what
 * somebody found out about one of them. Each reading or clearing raises `loads`, so an answer that
 * was overtaken is dropped, and `nextPage` moves on only after a page was drawn. Recording a
 * result takes its entry away at once and then reads the first page anew; notes that were typed
 * for other entries are carried over into the new fields.
 */
import { type ScaleException, scaleLabelPaths, scaleLabelsOnPage } from '../../../contract/scale-labels';
import { $, html, type Markup, setHtml } from '../../core/dom';
import { services } from '../../core/services';
import { withoutVendorNames } from '../../core/values/vendor-names';
import { showUnreadLine } from '../../ui/look/unread';
import { formatMinor, formatScaleTime } from '../scale-labels-page/formats';
import { scaleApiRequest } from '../scale-labels-page/request';
import { mayScale } from '../scale-labels-page/state';
import { joined } from '../scale-labels-page/words';

/** What sales and labels disagree about, until somebody has looked and says what it was. */

let nextPage = 1;
let loads = 0;

const exceptionList = () => $('#scaleExceptionList');

function describeLabelContext({ context }: ScaleException): string {
  const { receipt_no, product_code, barcode, amount_minor, quantity, sold_at } = context;
  // Amount and quantity are compared with undefined, so that a value of 0 is still told.
  return joined(
    receipt_no && `订单 ${receipt_no}`,
    product_code && `商品代码 ${product_code}`,
    barcode && `标签条码 ${barcode}`,
    amount_minor !== undefined && `每张 ${formatMinor(amount_minor)}`,
    quantity !== undefined && `${quantity} 张`,
    sold_at && `销售于 ${formatScaleTime(sold_at)}`,
  );
}

function exceptionItem(exception: ScaleException): Markup {
  const { id, detail, created_at, label_id } = exception;
  return html`<li>
    <p><b>${withoutVendorNames(detail)}</b> · ${formatScaleTime(created_at)}</p>
    <p class="note">${describeLabelContext(exception)}</p>
    <div class="scale-check">
      ${label_id && html`<button class="key" type="button" data-scale-id="${label_id}">查看标签</button>`}
      ${mayScale('void') && html`<input class="box" data-exception-note="${id}" maxlength="500" autocomplete="off" aria-label="核查结果" placeholder="查到什么？例如：已补登"><button class="key" type="button" data-resolve="${id}">记录核查结果</button>`}
    </div>
  </li>`;
}

const noteFields = (): HTMLInputElement[] => [
  ...document.querySelectorAll<HTMLInputElement>('#scaleExceptionList [data-exception-note]'),
];

interface TypedNote {
  readonly id: string | undefined;
  readonly text: string;
  readonly isFocused: boolean;
}

const typedNotes = (): TypedNote[] =>
  noteFields().map((field) => ({
    id: field.dataset.exceptionNote,
    text: field.value,
    isFocused: field === document.activeElement,
  }));

/** While one result was on its way, the user has begun to write the next. */
function typeAgain(notes: readonly TypedNote[]): void {
  for (const field of noteFields()) {
    const note = notes.find(({ id }) => id === field.dataset.exceptionNote);
    if (!note) continue;
    field.value = note.text;
    if (note.isFocused) field.focus({ preventScroll: true });
  }
}

/** The first page, or with `more` the one after those that are shown. */
export async function loadExceptions(more = false): Promise<void> {
  loads += 1;
  const load = loads;
  const page = more ? nextPage : 1;
  const exceptions = await scaleApiRequest<ScaleException[]>(`${scaleLabelPaths.exceptions}?page=${page}`);
  // A newer reading or clearExceptions has come in between; drawing now would add old entries to a
  // list that isn't theirs.
  if (load !== loads) return;
  const list = exceptionList();
  // Taken after the answer has come and before the list is emptied, so that what was typed during
  // the wait is kept too.
  const typed = typedNotes();
  if (!more) list?.replaceChildren();
  // Only an empty first page says that all agrees; an empty further page adds nothing below the
  // entries.
  const items =
    exceptions.length || more ? exceptions.map(exceptionItem) : [html`<li class="note">标签和销售都对得上。</li>`];
  list?.insertAdjacentHTML('beforeend', items.join(''));
  if (!more) typeAgain(typed);
  const moreKey = $('#scaleMoreExceptions');
  // A full page may have another behind it. When the last page is exactly full, the button stays,
  // and the next press adds nothing and hides it.
  if (moreKey) moreKey.hidden = exceptions.length < scaleLabelsOnPage;
  nextPage = page + 1;
}

/** Failing says nothing about the labels above. */
export async function showExceptions(): Promise<void> {
  try {
    await loadExceptions();
  } catch (error) {
    // The empty entry is the place that showUnreadLine fills; it is handed showExceptions to read
    // once more.
    setHtml(exceptionList(), html`<li class="note"></li>`);
    showUnreadLine($('#scaleExceptionList > li'), '没有读取成功', error, showExceptions);
  }
}

export function clearExceptions(): void {
  // Makes a reading that is still on its way outdated, or its answer would fill the list again.
  loads += 1;
  exceptionList()?.replaceChildren();
  const moreKey = $('#scaleMoreExceptions');
  if (moreKey) moreKey.hidden = true;
}

const noteField = (id: string): HTMLInputElement | null =>
  $<HTMLInputElement>(`[data-exception-note="${CSS.escape(id)}"]`);

export async function resolveException(id: string): Promise<void> {
  const path = `${scaleLabelPaths.exceptions}/${encodeURIComponent(id)}/resolve`;
  // If this fails, the error goes to the caller and the entry keeps its note, as nothing below has
  // run.
  await scaleApiRequest(path, 'POST', { note: noteField(id)?.value.trim() ?? '' });
  // Removed before the lists are read anew, so that the entry is gone even when that reading
  // fails.
  noteField(id)?.closest('li')?.remove();
  await Promise.all([loadExceptions(), services.loadScaleRecords()]).catch(() => {
    // It is recorded, whether or not the lists can be read anew.
  });
}
