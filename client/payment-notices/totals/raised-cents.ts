import { html, type Markup, whenParsed } from '../../core/dom';
import { minorMoney } from '../console-state/formats';

/** "$ 1.234,50" with its cents small and raised, so that the pesos are read first. */

export interface MoneyParts {
  readonly whole: string;
  readonly fraction: string;
  readonly suffix: string;
}

const longest = 180;
const mark = String.raw`(?:[A-Z]{3}|US\$|R\$|[$€£¥])`;
const sign = String.raw`\s*[+\-−]?\s*`;
/** Thousands are divided by the mark that the cents don't begin with. */
const integer = String.raw`(?:\d+|\d{1,3}(?:\.\d{3})+(?=,)|\d{1,3}(?:,\d{3})+(?=\.))`;
const money = new RegExp(`^(${sign}${mark}${sign}${integer})([.,]\\d{2})(\\s*(?:[A-Z]{3})?\\s*)$`);

/** Null for a text that isn't one amount of money from end to end. */
export function moneyParts(text: unknown): MoneyParts | null {
  if (typeof text !== 'string' || text.length > longest) return null;
  const [, whole, fraction, suffix] = money.exec(text) ?? [];
  return whole && fraction ? { whole, fraction, suffix: suffix ?? '' } : null;
}

const raisedClass = 'mp-money-fraction';

export function raisedMoney(minor: number, currency: string): Markup {
  const text = minorMoney(minor, currency);
  const parts = moneyParts(text);
  return parts ? html`${parts.whole}<sup class="${raisedClass}">${parts.fraction}</sup>${parts.suffix}` : html`${text}`;
}

/** The page with the payments, the computer's dialog, and the phone's page of one movement, which comes and goes. */
const screens = ['mpBroadcast', 'mpDetailDialog', 'mpTransactionPage'];

const moneyPlaces = [
  '.mp-stat strong',
  '.mp-table .mp-money',
  '.mp-receipt-card header b',
  '.mp-chart-row b',
  '.mp-activity-amount',
  '.mp-payment-method-amount',
  '.mp-detail-preview-amount',
  '.mp-detail-money-row strong',
  '.mp-refund-fact strong',
  '.mp-movement-sum dd',
].join();

const openScreens = (page: Document): HTMLElement[] => screens.flatMap((id) => page.getElementById(id) ?? []);

function splitText(text: Text): void {
  const parts = text.isConnected && !text.parentElement?.closest(`.${raisedClass}`) ? moneyParts(text.data) : null;
  if (!parts) return;
  const raised = text.ownerDocument.createElement('sup');
  raised.className = raisedClass;
  raised.textContent = parts.fraction;
  text.replaceWith(parts.whole, raised, parts.suffix);
}

/** Raises the cents of every amount that isn't written so yet. */
export function raiseCents(page: Document): void {
  for (const screen of openScreens(page)) {
    for (const place of screen.querySelectorAll(moneyPlaces)) {
      const walker = page.createTreeWalker(place, NodeFilter.SHOW_TEXT);
      const texts: Text[] = [];
      while (walker.nextNode()) texts.push(walker.currentNode as Text);
      texts.forEach(splitText);
    }
  }
}

/** Only the payments' own screens are watched; what else happens in the page costs nothing. */
export function keepCentsRaised({ document: page }: Window): void {
  whenParsed(() => {
    const observer = new MutationObserver(follow);
    function follow(): void {
      for (const screen of openScreens(page)) {
        observer.observe(screen, { childList: true, subtree: true, characterData: true });
      }
      raiseCents(page);
      // What it has just done itself
      observer.takeRecords();
    }
    observer.observe(page.body, { childList: true });
    follow();
  });
}
