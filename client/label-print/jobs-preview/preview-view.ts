import type { LabelPreview, LabelPreviewItem } from '../../../contract/label-print';
import { $, html, type Markup, setHtml } from '../../core/dom';

const base64 = /^[A-Za-z0-9+/=]+$/;

/** As large as it comes out of the printer, if there is room. */
const picture = (png: string, width: number): Markup | null =>
  base64.test(png)
    ? html`<img src="data:image/png;base64,${png}" alt="" decoding="async" style="width: ${width}mm">`
    : null;

const label = (
  { product: { name }, png_base64, error = '', selection }: LabelPreviewItem,
  width: number,
  copies: number,
) =>
  html`<li${error && html` class="bad"`}>
    ${picture(png_base64, width)}
    <p><span class="one-line" title="${name}">${name}</span><span>${selection?.copies ?? copies} 张</span></p>
    ${error && html`<p class="lp-preview-error">${error}</p>`}
  </li>`;

/** Shows the labels or the sheets as they will be printed; those that can't be come first. */
export function renderPreview({ items = [], pages = [] }: LabelPreview, width: number, copies = 1): void {
  const list = $('#lpPreviewList');
  const sheets = pages.map(
    ({ slots, png_base64 }, place) =>
      html`<li><button type="button" aria-label="放大第 ${place + 1} 张纸">${picture(png_base64, width)}</button><p><span>第 ${place + 1} 张纸</span><span>${slots.length} 个价签</span></p></li>`,
  );
  const labels = [...items]
    .sort((one, other) => Number(Boolean(other.error)) - Number(Boolean(one.error)))
    .map((item) => label(item, width, copies));
  setHtml(list, html`${sheets.length > 0 ? sheets : labels}`);
  if (list) list.hidden = false;
}

export function emptyPreview(): void {
  const list = $('#lpPreviewList');
  if (!list || list.hidden) return;
  list.replaceChildren();
  list.hidden = true;
  // What takes its place begins at the top.
  list.parentElement?.scrollTo(0, 0);
}
