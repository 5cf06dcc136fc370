import { html, rawHtml, setHtml } from '../../core/dom';
import { icon } from '../../ui/look/icons';

/** What stands above every list of activities. */
export interface ListHead {
  query: HTMLInputElement;
  refresh: HTMLButtonElement;
  add: HTMLButtonElement;
  /** How many there are, or why there are none. */
  status: HTMLElement;
  /** While the list is being read. */
  progress: HTMLElement;
  list: HTMLElement;
}

/**
 * Builds it in the panel of a tab, around the heading that the panel has from the markup, with the list below. `searched`
 * runs at every change of the search text.
 */
export function createListHead(panel: HTMLElement, placeholder: string, searched: () => void): ListHead {
  const heading = panel.querySelector('h2');
  const art = document.querySelector(`#${panel.getAttribute('aria-labelledby')} .promotion-nav-art`)?.cloneNode(true);
  setHtml(
    panel,
    html`<header class="promotion-head">
        <label class="box promotion-query">
          ${rawHtml(icon('search', 'small'))}<input type="search" enterkeyhint="search" autocomplete="off"
            placeholder="${placeholder}" aria-label="${placeholder}">
        </label>
        <button class="key promotion-find" type="button">搜索</button>
        <button class="key promotion-refresh" type="button">刷新</button>
        <div class="preview-directory-heading">
          <p class="note" role="status"><span data-part="status"></span><span class="preview-directory-progress" hidden></span></p>
        </div>
        <button class="key main promotion-add" type="button">${rawHtml(icon('plus', 'small'))}<span>新增活动</span></button>
      </header>
      <div class="promotion-list"></div>`,
  );
  const part = <T extends Element>(selector: string): T => {
    const found = panel.querySelector<T>(selector);
    if (!found) throw new Error(`The list's head has no ${selector}.`);
    return found;
  };
  part('.preview-directory-heading').prepend(...[art, heading].filter((node) => node instanceof Element));
  const query = part<HTMLInputElement>('input');
  const find = (): void => {
    searched();
    // The phone's keyboard goes, and leaves room for what was found.
    query.blur();
  };
  query.addEventListener('input', searched);
  query.addEventListener('keydown', (event) => {
    if (event.key === 'Enter' && !event.isComposing) find();
  });
  part('.promotion-find').addEventListener('click', find);
  return {
    query,
    refresh: part('.promotion-refresh'),
    add: part('.promotion-add'),
    status: part('[data-part="status"]'),
    progress: part('.preview-directory-progress'),
    list: part('.promotion-list'),
  };
}

/** Says beside the status that the list is being read; nothing for an empty text. */
export function showReading({ progress, list }: ListHead, text: string): void {
  progress.hidden = !text;
  setHtml(progress, html`<i class="busy-ring preview-directory-spinner" aria-hidden="true"></i>${text}`);
  list.ariaBusy = String(Boolean(text));
}
