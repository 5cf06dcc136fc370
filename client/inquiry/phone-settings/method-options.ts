/*
 * Lets the user tick and order the ways to search inside the settings dialog.
 * `beginSearchMethodChoice` fills `draft`, ticks and moves replace it, and saving or dropping
 * empties it; without a draft the other functions leave everything alone. Saving stores the choice
 * first, then brings the keys up to date and leaves a search mode that has lost its key.
 */
import { $, html, type Markup, rawHtml, setHtml } from '../../core/dom';
import { icon } from '../../ui/look/icons';
import { searchMethodLabels, withSearchMethod } from '../../ui/settings/search-methods';
import {
  applyAndroidInquirySearchMethods,
  leaveHiddenSearchMode,
  searchMethodKey,
  visibleSearchMethods,
} from '../phone/method-keys';
import {
  type InquirySearchMethodSettings,
  readAndroidInquirySearchMethods,
  type SearchMethod,
  searchMethodSettings,
  storeAndroidInquirySearchMethods,
} from '../search-box/methods';

/** Which ways to search have a key below the search box, and in which order. Nothing counts before it is saved. */

/** What the dialog shows while it is open. */
let draft: InquirySearchMethodSettings | null = null;

const list = (): HTMLElement | null => $('#androidSearchMethodList');

/** A way to search without a key can't be offered: the user may not use it, or it isn't there yet. */
const isOffered = (method: SearchMethod): boolean =>
  searchMethodKey(method)?.matches(':not([data-device-permission-hidden])') ?? false;

function option(method: SearchMethod, isShown: boolean): Markup {
  const label = searchMethodLabels[method];
  // With the Sunmi handheld enabled the box for scanning is drawn but can't be changed; without
  // that object the comparison gives false.
  const isForCamera = method === 'scan' && window.VarnoSunmiHandheld?.enabled() === true;
  return html`<div class="android-search-method-option" data-search-method-option="${method}">
    <label class="tick"><input type="checkbox" aria-label="显示${label}"${isShown && rawHtml(' checked')}${
      isForCamera && rawHtml(' disabled')
    }><i>${rawHtml(icon('check'))}</i></label>
    <span class="android-search-method-name" data-search-drag="${method}" role="button" tabindex="0"
      data-auto-fit-text data-auto-fit-minimum-size="12" aria-label="长按拖动${label}排序">${label}</span>
  </div>`;
}

export function renderSearchMethodOptions(): void {
  if (!draft) return;
  const visible = visibleSearchMethods(draft);
  // Only the drawing leaves out what can't be offered; the draft keeps its full order.
  const options = draft.order.filter(isOffered).map((method) => option(method, visible.includes(method)));
  setHtml(list(), html`${options}`);
}

function tick({ target }: Event): void {
  const row = target instanceof HTMLInputElement ? target.closest<HTMLElement>('[data-search-method-option]') : null;
  // Looking the name up in the draft turns text from the markup into a known method; an unknown
  // name gives undefined and the tick is ignored.
  const method = draft?.order.find((each) => each === row?.dataset.searchMethodOption);
  if (!draft || !method || !(target instanceof HTMLInputElement)) return;
  draft = withSearchMethod(draft, method, target.checked);
  // The draft may not follow the box: when the last way left is unticked, it stays chosen, and the
  // box is ticked again here.
  target.checked = visibleSearchMethods(draft).includes(method);
}

/**
 * Left and right move by one place, up and down by three: ArrowDown takes the row at place 0 to
 * place 3. Other keys have no step.
 */
const keyboardSteps: Partial<Record<string, number>> = { ArrowLeft: -1, ArrowRight: 1, ArrowUp: -3, ArrowDown: 3 };

export function bindSearchMethodOptions(dialog: HTMLDialogElement): void {
  list()?.addEventListener('change', tick);
  window.VarnoReorder?.bind(list(), {
    row: '[data-search-method-option]',
    handle: '[data-search-drag]',
    ticks: true,
    key: ({ dataset }) => dataset.searchMethodOption ?? '',
    canStart: () => draft !== null && dialog.open,
    keyboardStep: (key) => keyboardSteps[key],
    onCommit: ({ keys }) => {
      // The keys are plain strings read from the rows, so they pass through `searchMethodSettings`
      // to become an order; what is ticked stays as it was.
      if (draft) draft = { ...draft, order: searchMethodSettings({ order: keys }).order };
    },
  });
}

export function beginSearchMethodChoice(settings = readAndroidInquirySearchMethods()): void {
  draft = settings;
  renderSearchMethodOptions();
}

/**
 * Changes the draft alone: the stored choice stays until the user saves.
 */
export const resetSearchMethodChoice = (): void => beginSearchMethodChoice(searchMethodSettings(null));

export function dropSearchMethodChoice(): void {
  draft = null;
}

export function saveSearchMethodChoice(): void {
  if (!draft) return;
  const settings = draft;
  draft = null;
  // Has to be read before the new settings are stored, which would overwrite the answer. The event
  // goes out only when the category was chosen before and no longer is, not at every save without
  // it.
  const hadCategories = readAndroidInquirySearchMethods().selected.includes('category');
  storeAndroidInquirySearchMethods(settings);
  if (hadCategories && !settings.selected.includes('category')) {
    window.dispatchEvent(new Event('varno-inquiry-category-method-removed'));
  }
  applyAndroidInquirySearchMethods(settings);
  leaveHiddenSearchMode(settings);
}
