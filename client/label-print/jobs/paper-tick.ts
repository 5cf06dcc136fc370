import type { Id } from '../../../contract/values';
import { html, type Markup, rawHtml } from '../../core/dom';
import { icon } from '../../ui/look/icons';

const check = rawHtml(icon('check'));

/** At the end of a line that opens; the desktop shell draws its own. */
export const foldArrow = html`<span class="fold-toggle" aria-hidden="true">${rawHtml(icon('down', 'small'))}</span>`;

interface PaperTick {
  id: Id;
  name: string;
  /** Nobody has confirmed it yet. */
  isOpen: boolean;
  isOut: boolean;
}

/** Ticked: this label has come out of the printer. What was confirmed stays so. */
export const paperTick = ({ id, name, isOpen, isOut }: PaperTick, text?: Markup): Markup =>
  html`<label class="tick"><input type="checkbox" value="${id}" data-lp-out${(!isOpen || isOut) && html` checked`}${
    !isOpen && html` disabled`
  }><i>${check}</i>${text ?? html`<span class="visually-hidden">${name}已出纸</span>`}</label>`;

/** Takes away all ticks from this line on. */
export const missingFromKey = (id: string, text: string): Markup =>
  html`<button class="key dense" type="button" data-lp-missing-from="${id}">${text}</button>`;
