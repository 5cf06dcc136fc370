/*
 * Draws one row of form fields per column and later reads the same rows back as typed strings.
 * Both directions build the field names from the column's key, so the name patterns have to change
 * together. Moving a row only rearranges the DOM; the new order counts because reading follows the
 * order of the document.
 */
import { html, type Markup, rawHtml } from '../../core/dom';
import { icon } from '../look/icons';

/** The rows of a dialog in which the user arranges a table: one a column, in the columns' order. */

export interface ColumnSetting {
  readonly key: string;
  readonly original: string;
  readonly label: string;
  readonly visible: boolean;
  readonly fontSize: number;
  readonly color: string;
  readonly bold: boolean;
  /** Only where the width is typed. */
  readonly width?: number;
}

/**
 * Without `width` the rows get neither a width field nor the headings for the phone.
 */
interface SettingLimits {
  readonly longestLabel: number;
  readonly fontSize: readonly [least: number, greatest: number];
  readonly width?: readonly [least: number, greatest: number];
}

/** What a row says of its column, as it was typed. */
export interface ColumnInputs {
  readonly key: string;
  readonly visible: boolean;
  readonly label: string;
  readonly fontSize: string;
  readonly color: string;
  readonly bold: boolean;
  readonly width: string;
}

/**
 * The limits are only attributes of the input. Reading the rows back neither clamps nor converts,
 * so whoever takes the strings has to check them.
 */
const numberField = (
  name: string,
  value: number | undefined,
  [least, greatest]: readonly [number, number],
  label: string,
): Markup => html`<input class="box" type="number" name="${name}" value="${value}"
      min="${least}" max="${greatest}" step="1" inputmode="numeric" aria-label="${label}">`;

/** On the phone the fields of each column have their own. */
const phoneHeads = html`<span class="inquiry-setting-words" aria-hidden="true"><span>字号</span><span>字体颜色</span><span>加粗</span><span>列宽</span></span>`;

export function columnSettingRow(column: ColumnSetting, limits: SettingLimits): Markup {
  const { key, original, label, visible, fontSize, color, bold, width } = column;
  const check = rawHtml(`<i>${icon('check')}</i>`);
  // A slot whose condition fails holds false or undefined, and the template has to write nothing
  // for it: that is how a tick stays unset and the width field stays out.
  return html`<div class="inquiry-column-setting-row" data-column-key="${key}">
    <span class="inquiry-drag-handle" aria-label="调整“${original}”的顺序">${rawHtml(icon('drag', 'small'))}</span>
    <label class="tick"><input type="checkbox" name="column_visible_${key}"${visible && rawHtml(' checked')}>${check}<span class="one-line">${original}</span></label>
    <input class="box" type="text" name="column_label_${key}" value="${label}" maxlength="${limits.longestLabel}" aria-label="${original}的表头文字">
    ${numberField(`column_font_size_${key}`, fontSize, limits.fontSize, `${original}内容字号`)}
    <input type="color" name="column_color_${key}" value="${color}" aria-label="${original}的颜色">
    <span class="inquiry-move-keys">
      <button class="key bare icon-only" type="button" data-column-move="-1" aria-label="${original}上移">${rawHtml(icon('up', 'small'))}</button>
      <button class="key bare icon-only" type="button" data-column-move="1" aria-label="${original}下移">${rawHtml(icon('down', 'small'))}</button>
    </span>
    <label class="tick" title="加粗"><input type="checkbox" name="column_bold_${key}"${bold && rawHtml(' checked')} aria-label="${original}加粗">${check}<span class="inquiry-bold-word">粗</span></label>
    ${limits.width && numberField(`column_width_${key}`, width, limits.width, `${original}的列宽`)}
    ${limits.width && phoneHeads}
  </div>`;
}

/** In the order in which the rows stand now. */
export function readColumnSettings(rows: ParentNode | null): ColumnInputs[] {
  // A missing container gives an empty list, not an error.
  return [...(rows?.querySelectorAll<HTMLElement>('.inquiry-column-setting-row') ?? [])].map((row) => {
    const key = row.dataset.columnKey ?? '';
    // For the key "price" and the name "font_size" this looks for `column_font_size_price`, the
    // name that `columnSettingRow` wrote.
    const field = (name: string) => row.querySelector<HTMLInputElement>(`[name="column_${name}_${key}"]`);
    // A field that the row doesn't have reads as unticked or as empty text, so `width` is '' where
    // widths aren't typed.
    return {
      key,
      visible: field('visible')?.checked === true,
      label: field('label')?.value ?? '',
      fontSize: field('font_size')?.value ?? '',
      color: field('color')?.value ?? '',
      bold: field('bold')?.checked === true,
      width: field('width')?.value ?? '',
    };
  });
}

/** For clicks on the rows' own keys. The neighbour goes round the row, so that the pressed key keeps the focus. */
export function moveColumnRow({ target }: MouseEvent): void {
  // The click may land on the icon within the button, so the search climbs from the target. Clicks
  // elsewhere find no button and end below.
  const button = target instanceof Element ? target.closest<HTMLElement>('[data-column-move]') : null;
  const row = button?.closest('.inquiry-column-setting-row');
  if (!button || !row) return;
  const { previousElementSibling: above, nextElementSibling: below } = row;
  // With rows A, B, C, "up" on B puts A after B and gives B, A, C. The first row has nothing above
  // and the last nothing below, so there the click changes nothing. Any sibling counts as a
  // neighbour, so only rows may stand beside rows.
  if (button.dataset.columnMove === '-1') above && row.after(above);
  else below && row.before(below);
}
