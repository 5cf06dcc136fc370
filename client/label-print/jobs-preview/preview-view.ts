import type { BatchPreview, LabelPreview, LabelPreviewItem } from '../../../contract/label-print';
import { $, html, type Markup, setHtml } from '../../core/dom';
import { count } from '../../ui/numbers/amounts';
import { labelName } from './template-kinds';

const base64 = /^[A-Za-z0-9+/=]+$/;

/** As large as it comes out of the printer, if there is room. */
const picture = (png: string, width: number, text = ''): Markup | null =>
  base64.test(png)
    ? html`<img src="data:image/png;base64,${png}" alt="${text}" decoding="async" style="width: ${width}mm">`
    : null;

const label = (
  { product: { name }, png_base64, error = '', selection }: LabelPreviewItem,
  width: number,
  copies: number,
  text?: string,
) =>
  html`<li${error && html` class="bad"`}>
    ${picture(png_base64, width, text)}
    <p><span class="one-line" title="${name}">${name}</span><span>${selection?.copies ?? copies} 张</span></p>
    ${error && html`<p class="lp-preview-error">${error}</p>`}
  </li>`;

const badFirst = (items: readonly LabelPreviewItem[]): LabelPreviewItem[] =>
  [...items].sort((one, other) => Number(Boolean(other.error)) - Number(Boolean(one.error)));

function show(content: Markup): void {
  const list = $('#lpPreviewList');
  setHtml(list, content);
  if (list) list.hidden = false;
}

/** Shows the labels or the sheets as they will be printed; those that can't be come first. */
export function renderPreview({ items = [], pages = [] }: LabelPreview, width: number, copies = 1): void {
  const sheets = pages.map(
    ({ slots, png_base64 }, place) =>
      html`<li><button type="button" aria-label="放大第 ${place + 1} 张纸">${picture(png_base64, width)}</button><p><span>第 ${place + 1} 张纸</span><span>${slots.length} 个价签</span></p></li>`,
  );
  const labels = badFirst(items).map((item) => label(item, width, copies));
  show(html`${sheets.length > 0 ? sheets : labels}`);
}

/** One kind of label after the other, as they will come out of the printer. */
export function renderBatchPreview({ groups }: BatchPreview): void {
  const blocks = groups.map(({ template_kind, paper, copies, items_preview }) => {
    const kind = labelName(template_kind);
    return html`<li class="lp-preview-group"><b>${kind}</b>
        <span>${paper.width_mm} × ${paper.height_mm} mm · ${count(copies)} 张</span></li>
      ${badFirst(items_preview).map((item) => label(item, paper.width_mm, 1, `${kind}单张价签预览`))}`;
  });
  show(html`${blocks}`);
}

export function emptyPreview(): void {
  const list = $('#lpPreviewList');
  if (!list || list.hidden) return;
  list.replaceChildren();
  list.hidden = true;
  // On a phone they lie over the page.
  list.closest('dialog')?.close();
  // What takes its place begins at the top.
  list.parentElement?.scrollTo(0, 0);
}
