/*
 * Measures how much there is to read in a help and shows its remaining time in a badge. The first
 * call of showRemaining builds the badge, and later calls find it by its place in the header and
 * replace just its text. Building moves the close button and the title that are already there
 * instead of copying them, so their listeners stay.
 */
import { textWithout } from '../text-without';

/**
 * Rounds up, so 29,001 ms still reads as 30 and 0 appears only when the time is over. A late tick
 * with a negative rest shows 0 too.
 */
const badgeText = (remaining: number): string => `${Math.ceil(Math.max(0, remaining) / 1000)}秒后自动关闭`;

/** What a reader has to read: no buttons, no countdown, no white space. */
export function helpTextLength(help: Element | null | undefined): number {
  const text = textWithout(help?.querySelector('.help-popover-content') ?? help, 'button');
  // Takes out the badge's own words, so that the length is the same before and after a countdown
  // was shown. Spreading counts code points, so an emoji made of a surrogate pair counts once.
  return [...text.replace(/\d+\s*秒后自动关闭/g, '').replace(/\s/g, '')].length;
}

/** Shows the remaining time beside the help's close button; a help without one has no badge. */
export function showRemaining(help: Element, remaining: number): void {
  const badge = findBadge(help) ?? buildBadge(help);
  badge?.replaceChildren(badgeText(remaining));
}

function findBadge(help: Element): Element | null {
  return help.querySelector('.help-countdown-header > .help-autoclose-actions > .help-autoclose-countdown');
}

function buildBadge(help: Element): Element | null {
  const content = help.querySelector('.help-popover-content');
  const close =
    content?.querySelector('.help-popover-close') ??
    help.querySelector('header, .dialog-head')?.querySelector('button');
  if (!close) return null;
  // A card with content uses a header directly inside it, or gets a new one. Without such content
  // the header around the close button serves.
  const header = content ? (content.querySelector(':scope > header') ?? buildHeader(content)) : headerOf(close, help);
  content?.classList.add('help-countdown-content');
  header.classList.add('help-countdown-header');
  const actions = header.querySelector('.help-autoclose-actions') ?? element('help-autoclose-actions');
  header.append(actions);
  const badge = element('help-autoclose-countdown');
  badge.setAttribute('role', 'timer');
  badge.setAttribute('aria-live', 'off');
  // Appending a node that is already in the page moves it, so the close button now stands after
  // the badge.
  actions.append(badge, close);
  return badge;
}

function headerOf(close: Element, help: Element): Element {
  return close.closest('header, .dialog-head') ?? help;
}

function buildHeader(content: Element): Element {
  const header = element('help-autoclose-header');
  const title = content.querySelector(':scope > .pos-price-help-title, :scope > strong, :scope > h2, :scope > h3');
  if (title) header.append(title);
  content.prepend(header);
  return header;
}

function element(className: string): HTMLElement {
  const made = document.createElement('div');
  made.className = className;
  return made;
}
