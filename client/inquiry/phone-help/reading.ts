/*
 * Turns the markup of a help into a title and cards, and reckons how long these take to read. The
 * reading works on a detached copy, from which buttons and heads are taken out, so the help in the
 * page stays whole. The outermost items become a card each; without items the whole text becomes
 * one. A help without text gives no cards, though it still has a title.
 */
import { html, type Markup, rawHtml } from '../../core/dom';
import { type IconName, icon } from '../../ui/look/icons';
import { textWithout } from '../../ui/text-without';
import type { QuestionHelp, QuestionHelpCard } from './services';

/** Takes a help of the page apart, so that a small screen can show it as a list of short cards. */

const usualTitle = '使用说明';
const titles = '.pos-price-help-title strong,.help-autoclose-header strong,header h2,header h3,header strong';
const otherTitles = '.pos-price-help-title, h2, h3';
const besideContent =
  'button, header, .dialog-head, .help-autoclose-header, .help-autoclose-actions, .pos-price-help-title';
const items = 'li,p,small,[class*="help-formula"]';
const labels = 'b, strong';
const icons = '.pos-price-help-icon, [aria-hidden="true"]';

const fallbackIcons: readonly IconName[] = ['book', 'tools', 'info', 'search', 'sales'];
const longestLabel = 26;

const plain = (text: string | null | undefined): string => (text ?? '').replace(/\s+/g, ' ').trim();
const textOf = (element: Element | null | undefined): string => plain(element?.textContent);

/**
 * Only headings directly in the nearest section count, or in a `div` directly in it, so that a
 * section nested deeper doesn't lend its own.
 */
function sectionHeading(item: Element): Element | null {
  const section = item.closest('section');
  return section?.querySelector(':scope > strong, :scope > h3, :scope > div > h3') ?? null;
}

/**
 * Starts again after the fifth sign: position 5 gets 'book' like position 0.
 */
const usualSign = (position: number): Markup => rawHtml(icon(fallbackIcons[position % fallbackIcons.length] ?? 'info'));

/** Its own sign, drawn or written, as the page shows it. */
function signOf(place: Element | null): Markup | null {
  const sign = place?.querySelector(icons);
  const drawn = sign?.matches('svg') ? sign : sign?.querySelector('svg');
  if (drawn) return rawHtml(drawn.outerHTML);
  return textOf(sign) ? html`${textOf(sign)}` : null;
}

function cardOf(item: Element, position: number, count: number): QuestionHelpCard {
  const own = textOf(item.querySelector(labels)) || textOf(sectionHeading(item));
  const whole = textOf(item);
  let label = own || (count === 1 ? '说明' : `说明 ${position + 1}`);
  // `<b>扫码</b> 对准白框` becomes the label "扫码" and the body "对准白框". An item that is nothing but its
  // label keeps its whole text as body, so no card is empty.
  let body = plain(textWithout(item, `${labels}, ${icons}`)) || whole;
  // A label over 26 letters is taken for a sentence: it goes back into the body, and a general
  // label stands in its place.
  if (label.length > longestLabel) {
    body = whole;
    label = /仅供|注意|提醒/.test(body) ? '重要提醒' : '详细说明';
  }
  // Words of warning count only at the start of the body, while the class name may contain its
  // word anywhere.
  const isNote = /note|warning|privacy|result/.test(item.className) || /^(?:仅供|请注意|注意|提醒)/.test(body);
  return {
    label,
    body,
    note: isNote,
    icon: isNote ? rawHtml(icon('warn')) : (signOf(item) ?? signOf(item.closest('section')) ?? usualSign(position)),
  };
}

/** `asked` is the question mark that was tapped: its name tells what a help without a title is about. */
export function extractQuestionHelp(container: Element, asked?: Element | null): QuestionHelp {
  const content = container.querySelector('.help-popover-content, .account-help-card') ?? container;
  const title = textOf(container.querySelector(titles)) || textOf(content.querySelector(otherTitles));
  const copy = document.createElement('div');
  copy.append(content.cloneNode(true));
  for (const part of copy.querySelectorAll(besideContent)) part.remove();
  // An item inside another is left to the outer one, or its text would be shown twice.
  const found = [...copy.querySelectorAll(items)].filter((item) => !item.parentElement?.closest(items));
  const told = (found.length > 0 ? found : [copy]).filter((item) => textOf(item) !== '');
  return {
    title: title || plain(asked?.getAttribute('aria-label')) || usualTitle,
    cards: told.map((item, position) => cardOf(item, position, told.length)),
  };
}

const lettersPerSecond = 5;

/** In seconds, for somebody who reads slowly. */
export function readingTime(cards: readonly QuestionHelpCard[]): number {
  const letters = cards.reduce((sum, { label, body }) => sum + label.length + body.length, 0);
  // Up to 35 letters stay the least time, 35 / 5 + 8 = 15 seconds; from 860 letters on it is the
  // most, 172 + 8 = 180.
  return Math.min(180, Math.max(15, Math.ceil(letters / lettersPerSecond) + 8));
}
