/*
 * Turns descriptions of controls into the markup of the designer's fields. A section runs its
 * controls through one function that picks the element by kind. The markup holds each control's
 * path in `data-path` but not its current value, and no listeners are attached here.
 */
import { html, type Markup, rawHtml } from '../../core/dom';
import { icon } from '../../ui/look/icons';
import type { Control, Section } from './controls';

function fieldOf(control: Control): Markup {
  const { path, label } = control;
  if (control.kind === 'tick')
    return html`<label class="tick"><input type="checkbox" data-path="${path}"><i>${rawHtml(icon('check'))}</i>${label}</label>`;
  if (control.kind === 'choice') {
    // Keys become the values of the options. `Object.entries` puts keys that look like whole
    // numbers first, in ascending order, wherever they were written.
    const options = Object.entries(control.choices).map(
      ([value, text]) => html`<option value="${value}">${text}</option>`,
    );
    return html`<label class="field"><span class="cap">${label}</span><select class="box" data-path="${path}">${options}</select></label>`;
  }
  if (control.kind === 'lines')
    return html`<label class="field whole"><span class="cap">${label}</span><textarea class="box" rows="2" maxlength="500" data-path="${path}"></textarea></label>`;
  if (control.kind === 'text')
    return html`<label class="field"><span class="cap">${label}</span><input class="box" maxlength="80" autocomplete="off" placeholder="${control.hint}" data-path="${path}"></label>`;
  // What remains is a measure with its unit. `inputmode` merely asks for a decimal keypad; the
  // input is still one for text and accepts letters.
  return html`<label class="field"><span class="cap">${label}</span><span class="box"><input inputmode="decimal" maxlength="7" autocomplete="off" data-path="${path}"><span class="unit">${control.unit}</span></span></label>`;
}

export const sectionOf = ({ title, isFold, controls: fields }: Section): Markup =>
  isFold
    ? html`<details><summary>${title}${rawHtml(icon('down', 'small'))}</summary><div class="designer-fields">${fields.map(fieldOf)}</div></details>`
    : html`<section><h3>${title}</h3><div class="designer-fields">${fields.map(fieldOf)}</div></section>`;

/**
 * The words in `data-designer-do` are looked up in the `actions` of session.ts; one that is
 * missing there does nothing when pressed.
 */
export const keysOfObject = html`<p class="designer-object-keys">
  <button class="key dense" type="button" data-designer-do="raise">放到最上面</button>
  <button class="key dense" type="button" data-designer-do="lower">放到最下面</button>
  <button class="key dense" type="button" data-designer-do="remove">${rawHtml(icon('trash', 'small'))}删除</button>
</p>`;
