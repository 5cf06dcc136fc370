/*
 * Turns the listed cards inside the two areas into uniform rows: decorate marks card and row with
 * shared classes, finds or makes the title and draws the badge, and fit shrinks the title until it
 * is no longer cut off. startSettingsCards runs a pass over the page at the start and again after
 * changes around the areas. A card is decorated once, which the weak set remembers, while its
 * title stays in the map and is fitted again whenever its width, text, letter scale or fonts
 * change.
 */
import { $, whenParsed } from '../../core/dom';
import { hasPhoneShell } from '../../core/host/mode';
import { icon } from '../look/icons';
import { letterScale } from '../number-fit/letter-scale';
import { followPage } from '../page-observer';
import { badgeOf } from './badges';

/** On the phone every card of the settings is the same closed row, whichever area wrote it and whenever it came. */

const areas = '#settings, #legacyCashiers';
const cards = [
  '#accountUsernameDetails',
  '#accountAvatarDetails',
  '#accountProfileDetails',
  '#terminalAccessCard',
  '#cameraQrSettings',
  '#accountFeedbackCard',
  '#appDisplaySettings',
  '#storeDeviceAddCard',
  '#storeDeviceListCard',
  '#databaseAuthorizeOtherDevices',
  '#storeStaffAccessCard',
  '#databaseAccessCard',
  '#databaseConnectionRecordsInline',
  '#accountStorageCard',
  '#productSalesQuerySetting',
  '#cashFloatSettings',
  '#categoryShortcutSettings',
  '#legacyPaymentSettings',
  '[aria-labelledby="interactionFeedbackTitle"]',
  '.account-security-details',
  '.sunmi-handheld-setting',
  '.account-action-details',
].join();
/**
 * The first match in document order is taken as the title, whatever its place in this list.
 */
const titles = 'h3, strong, .settings-uniform-title, .app-font-size-title, #productSalesQueryTitle';
const largestTitle = 16;
const smallestTitle = 12;

const decorated = new WeakSet<Element>();
/** Titles on the page, with what each was last fitted for. */
const fitted = new Map<HTMLElement, string>();

/**
 * The row is a direct child of the card, so a summary or header nested deeper is not mistaken for
 * it. The camera card is its own row.
 */
function rowOf(card: HTMLElement): HTMLElement | null {
  return card.id === 'cameraQrSettings' ? card : card.querySelector(':scope > :is(summary, header, button)');
}

function decorate(card: HTMLElement, sizes: ResizeObserver): void {
  const row = rowOf(card);
  // A card whose row is not there yet is left unmarked, so a later pass can still decorate it.
  if (decorated.has(card) || !card.closest(areas) || !row) return;
  decorated.add(card);
  card.classList.add('settings-uniform-card');
  row.classList.add('settings-uniform-row', 'settings-unified-icon-row');
  const title = row.querySelector<HTMLElement>(titles) ?? wrapText(row);
  drawBadge(card, row);
  if (!title) return;
  title.classList.add('settings-uniform-title');
  if (title.parentElement !== row) title.parentElement?.classList.add('settings-uniform-title-host');
  fitted.set(title, '');
  sizes.observe(title);
}

/**
 * Gathers the row's own non-blank text nodes into a new heading at the place of the first. Text on
 * both sides of an element ends up together in front of it: "a", an icon and "b" become a heading
 * "ab" followed by the icon. Returns null for a row without such text, which then gets a badge but
 * no fitting.
 */
function wrapText(row: HTMLElement): HTMLElement | null {
  const texts = [...row.childNodes].filter((node) => node instanceof Text && node.data.trim());
  const [first] = texts;
  if (!first) return null;
  const title = document.createElement('h3');
  row.insertBefore(title, first);
  title.append(...texts);
  return title;
}

function drawBadge(card: HTMLElement, row: HTMLElement): void {
  const { palette, icon: own, spareIcon } = badgeOf(card);
  const existing = row.querySelector<HTMLElement>('.interaction-feedback-icon');
  const badge = existing ?? document.createElement('span');
  if (!existing) {
    badge.ariaHidden = 'true';
    row.prepend(badge);
  }
  badge.classList.add('interaction-feedback-icon', 'settings-refined-icon');
  badge.style.setProperty('--settings-icon-background', `var(--${palette})`);
  badge.style.setProperty('--settings-icon-ink', `var(--${palette}-ink)`);
  badge.style.setProperty('--settings-icon-line', `var(--${palette}-line)`);
  // A badge that the card brought along changes its drawing only for an own icon; the spare one is
  // for a badge made here. With neither, the content stays as it is.
  const drawing = own ?? (existing ? undefined : spareIcon);
  if (drawing) badge.innerHTML = icon(drawing);
}

/**
 * Starts again from the largest size each time, so a title can grow back when there is more room.
 * A hidden title has no width and returns before anything is remembered, so it is fitted once it
 * shows. The comparison also ends the round that a new font size sets off by changing the title's
 * height and waking the resize observer.
 */
function fit(title: HTMLElement): void {
  const scale = letterScale();
  const measures = `${title.clientWidth}|${scale}|${title.textContent}`;
  if (!title.clientWidth || fitted.get(title) === measures) return;
  // The lower limit shrinks as letters are drawn larger: at a scale of 1.25 it is 9.6px, while a
  // scale below 1 leaves it at 12px.
  const least = smallestTitle / Math.max(1, scale);
  let size = largestTitle;
  const apply = (): void => {
    title.style.setProperty('--settings-title-size', `${size}px`);
    title.style.setProperty('font-size', `${size}px`, 'important');
  };
  apply();
  // Both widths are rounded to whole pixels, so one pixel of excess counts as fitting. The last
  // step is cut to the limit: with 9.6 as the least, 10 goes to 9.6 and not to 9.5.
  while (size > least && title.scrollWidth > title.clientWidth + 1) {
    size = Math.max(least, size - 0.5);
    apply();
  }
  fitted.set(title, measures);
}

export function startSettingsCards(signal?: AbortSignal): void {
  whenParsed(() => {
    if (!$('#settings')) return;
    const sizes = new ResizeObserver((entries) => {
      for (const { target } of entries) {
        if (target instanceof HTMLElement) fit(target);
      }
    });
    // Can be run any number of times: decorated cards are skipped, and titles with unchanged
    // measures cost only the comparison. Titles that have left the page are dropped here, so that
    // neither the map nor the observer holds on to them.
    const pass = (): void => {
      if (!hasPhoneShell()) return;
      for (const card of document.querySelectorAll<HTMLElement>(cards)) decorate(card, sizes);
      for (const title of fitted.keys()) {
        if (title.isConnected) fit(title);
        else {
          sizes.unobserve(title);
          fitted.delete(title);
        }
      }
    };
    // A newly loaded font changes how wide the text runs but none of the remembered measures, so
    // these are cleared first; otherwise fit would return early.
    const fitAnew = (): void => {
      for (const title of fitted.keys()) fitted.set(title, '');
      pass();
    };
    pass();
    followPage((changes) => changes.around(areas).size && pass(), [], signal);
    void document.fonts.ready.then(fitAnew);
    document.fonts.addEventListener('loadingdone', fitAnew, { signal });
    signal?.addEventListener('abort', () => sizes.disconnect());
  });
}
