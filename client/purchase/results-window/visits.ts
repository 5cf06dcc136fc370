/*
 * Remembers in `localStorage` which source links were opened and marks them in the table. A click
 * reaches `rememberOpened`, which puts the link's key into `deviceVisits` and relabels the drawn
 * links; rows drawn later ask the same store through cells.ts. Other tabs pass on their marks
 * through the `storage` event.
 */
import { $ } from '../../core/dom';
import type { PurchaseResultsView, SourceVisits } from '../services';

/** Product pages of the suppliers that were opened on this device: buyers look at dozens of them in a row. */

const storageKey = 'varno.purchase-viewed-source-links.v1';
/** A week of diligent buying; the oldest ones are forgotten first. */
const mostKept = 2000;

/**
 * The page belongs to the key: "/p/1" on page "3" gives ["/p/1","3"], without a page
 * ["/p/1",null]. No address gives an empty key.
 */
export const sourceVisitKey: PurchaseResultsView['sourceVisitKey'] = ({ product_url, source_page }) => {
  const address = String(product_url ?? '').trim();
  return address && JSON.stringify([address, source_page || null]);
};

function parsedKeys(text: string | null): string[] {
  try {
    const kept: unknown = JSON.parse(text ?? '[]');
    return Array.isArray(kept) ? kept.filter((key) => typeof key === 'string') : [];
  } catch {
    return [];
  }
}

export function createVisitStore(storage?: Pick<Storage, 'getItem' | 'setItem'> | null): SourceVisits {
  const visited = new Set<string>();
  function refresh(): void {
    try {
      for (const key of parsedKeys(storage?.getItem(storageKey) ?? null)) visited.add(key);
    } catch {
      // What can't be read counts as never seen.
    }
  }
  refresh();
  return {
    refresh,
    has: (key) => visited.has(key),
    mark(key) {
      if (!key) return true;
      // Takes in what other tabs have stored since, which writing would otherwise erase.
      refresh();
      visited.add(key);
      try {
        // A Set keeps the order of insertion, so the slice drops the oldest; in memory they stay
        // until the page is reloaded.
        storage?.setItem(storageKey, JSON.stringify([...visited].slice(-mostKept)));
        return Boolean(storage);
      } catch {
        return false;
      }
    },
  };
}

function deviceStorage(): Storage | null {
  try {
    // Merely reading `localStorage` can throw where the browser blocks storage.
    return localStorage;
  } catch {
    return null;
  }
}

export const deviceVisits = createVisitStore(deviceStorage());

const visitedClass = 'pa-source-visited';

/** How a link looks before and after it was opened. */
export function linkState(label: string, hint: string, isVisited: boolean) {
  return isVisited
    ? { className: visitedClass, text: '已查看', name: `已查看，${hint}` }
    : { className: '', text: label, name: hint };
}

function refreshLinks(): void {
  for (const link of document.querySelectorAll<HTMLElement>('#resultsBody [data-pa-source-key]')) {
    const { paSourceKey: key = '', paSourceLabel: label = '', paSourceHint: hint = '' } = link.dataset;
    const { className, text, name } = linkState(label, hint, deviceVisits.has(key));
    link.classList.toggle(visitedClass, className !== '');
    link.textContent = text;
    link.ariaLabel = name;
  }
}

function rememberOpened(event: MouseEvent): void {
  const { target, defaultPrevented } = event;
  const link = target instanceof Element ? target.closest<HTMLElement>('[data-pa-source-key]') : null;
  const key = link?.dataset.paSourceKey;
  // A click that another handler cancelled opened no page.
  if (!key || defaultPrevented) return;
  const isKept = deviceVisits.mark(key);
  refreshLinks();
  const status = $('#purchaseResultsStatus');
  if (!isKept && status) status.textContent = '这台设备记不住已查看的链接，刷新页面后不再标出';
}

export function startSourceVisits(): void {
  document.addEventListener('click', rememberOpened);
  document.addEventListener('auxclick', (event) => {
    // Button 1 is the middle one; the right button also fires `auxclick`.
    if (event.button === 1) rememberOpened(event);
  });
  // Fires only for changes made by other tabs or windows; `refresh` adds keys and never removes
  // any.
  window.addEventListener('storage', ({ key }) => {
    if (key !== storageKey) return;
    deviceVisits.refresh();
    refreshLinks();
  });
}
