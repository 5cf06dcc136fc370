/*
 * Connects the crawler cards with the functions behind them. The services are provided and the
 * listeners put on the document first; the settings form is drawn and bound when its markup is
 * there. A click on a card's key is caught on its way down, matched with the table of marks, and
 * run with the key the mark carries. Failures of these acts, awaited ones too, end in one place
 * that shows them. Folding a card is a separate listener, which hears clicks on their way up.
 */
import { $ } from '../../core/dom';
import { withMarkup } from '../../core/later-markup';
import { showFailure } from '../../core/requests/show-failure';
import { provide } from '../../core/services';
import { switchScheduleMode } from '../crawler-schedules/editor';
import { addSchedulesFromEditor } from '../crawler-schedules/schedules';
import {
  fillSettings,
  loadSavedSupplierIdentities,
  rememberTyping,
  saveSupplierFromCard,
  showAccounts,
} from './accounts';
import { addCustomCrawlerSource, removeCustomCrawler, showFileNames } from './added-pages';
import { exportCrawlLogic } from './logic-file';
import { drawCards, loadSchedules, supplierLabel } from './panel';
import { guardPassword, openSupplierPasswordDialog, startPasswordReveal } from './password-reveal';
import { rememberRunBranch, restoreRunBranch, runSupplierNow, watchRun } from './run-watch';

/**
 * May return a promise: the click handler awaits it, so a rejection is shown like a thrown error.
 */
type Act = (key: string, button: HTMLButtonElement) => unknown;

/** What the keys of the cards do, each known by the mark that carries the wholesaler's key. */
const acts: readonly (readonly [attribute: string, act: Act])[] = [
  ['data-save-supplier', saveSupplierFromCard],
  ['data-reveal-supplier', openSupplierPasswordDialog],
  ['data-run-supplier', runSupplierNow],
  ['data-export-crawl-logic', exportCrawlLogic],
  ['data-add-schedule', (_, button) => whileDisabled(button, addSchedulesFromEditor(button))],
  ['data-remove-crawler', (id, button) => removeCustomCrawler(id, titleOf(button))],
];
/**
 * Without an argument join() puts commas between, which makes one selector list:
 * "[data-save-supplier],[data-reveal-supplier],…". A new row in the table is therefore found
 * without further change.
 */
const actSelector = acts.map(([attribute]) => `[${attribute}]`).join();

/**
 * The work has begun before this is called, as its promise is the argument. The button is still
 * disabled in the same turn, before another click can come. A failure passes on to the caller
 * after the button is freed.
 */
async function whileDisabled(button: HTMLButtonElement, work: Promise<unknown>): Promise<void> {
  button.disabled = true;
  try {
    await work;
  } finally {
    button.disabled = false;
  }
}

/** Heard before the page's own listeners, which have nothing to do with these. */
async function handleCrawlerCardClick(event: MouseEvent): Promise<void> {
  // The click may hit something inside the button, so the search goes upwards from there.
  const button = event.target instanceof Element ? event.target.closest(actSelector) : null;
  if (!(button instanceof HTMLButtonElement)) return;
  event.preventDefault();
  // Stopped at the document while capturing, the click reaches neither the elements below nor the
  // listener that folds cards.
  event.stopPropagation();
  try {
    for (const [attribute, act] of acts) {
      const key = button.getAttribute(attribute);
      // Compared with null, because a mark without a value reads as an empty string and still
      // counts. A button with two marks would run both acts, in the table's order.
      if (key !== null) await act(key, button);
    }
  } catch (error) {
    showFailure(error);
  }
}

const cardOf = (element: Element): Element | null => element.closest('[data-crawler-credential-card]');
/**
 * An absent card and a blank title both give the general word, so a label or a question is never
 * left without a name.
 */
const titleOf = (element: Element): string =>
  cardOf(element)?.querySelector('[data-crawler-card-title]')?.textContent.trim() || '供应商';

function setCrawlerCredentialCardExpanded(toggle: Element, isExpanded: boolean): void {
  const card = cardOf(toggle);
  if (!card) return;
  card.classList.toggle('is-collapsed', !isExpanded);
  // The folding handler reads the state back from this attribute, so it must change together with
  // the class.
  toggle.setAttribute('aria-expanded', String(isExpanded));
  toggle.setAttribute('aria-label', `${isExpanded ? '折叠' : '展开'} ${titleOf(toggle)}`);
}

function toggleCrawlerCredentialCard(event: Event): void {
  const toggle = event.target instanceof Element ? event.target.closest('[data-crawler-card-toggle]') : null;
  if (!toggle) return;
  event.preventDefault();
  // Anything but "true", a missing attribute too, counts as folded, so the click unfolds the card.
  setCrawlerCredentialCardExpanded(toggle, toggle.getAttribute('aria-expanded') !== 'true');
}

/** The wholesalers' accounts, when their prices are read, and how that went. */
export function startCrawler(): void {
  provide({ fillSettings, loadSchedules, loadSavedSupplierIdentities, supplierLabel, watchRun });
  document.addEventListener('click', toggleCrawlerCredentialCard);
  document.addEventListener('click', (event) => void handleCrawlerCardClick(event), true);
  document.addEventListener('change', switchScheduleMode, true);
  startPasswordReveal();
  withMarkup('settings', startPanel);
}

function startPanel(): void {
  const form = $('#settingsForm');
  if (!form) return;
  drawCards();
  // Needs the cards just drawn, for it selects among their options.
  restoreRunBranch();
  // Enter in a field would otherwise send the form and load the page anew.
  form.addEventListener('submit', (event) => event.preventDefault());
  form.addEventListener('input', rememberTyping);
  form.addEventListener('change', showFileNames);
  form.addEventListener('change', rememberRunBranch);
  // Reaches the password fields that exist at this moment; one added later has to be guarded by
  // itself.
  for (const input of form.querySelectorAll<HTMLInputElement>('input[type="password"]')) guardPassword(input);
  $('#addCustomCrawler')?.addEventListener('click', () => void addCustomCrawlerSource());
  showAccounts();
}
