import { holdCurrent } from '../current';
import { showFailure } from '../requests/show-failure';
import { services } from '../services';

let departures = 0;

/** Whoever has gone on to another page isn't told there that the one before failed: that one says so itself. */
function follow(opening: Promise<void>, tell: (error: unknown) => void): void {
  departures += 1;
  const isAwaited = holdCurrent(() => departures);
  opening.catch((error: unknown) => {
    if (isAwaited()) tell(error);
  });
}

/**
 * The page's clicks that lead to an area or a product. What an area draws anew all the time is found here by its mark,
 * so nothing has to be bound again.
 */
function dispatchMainPageClick(event: MouseEvent): void {
  if (!(event.target instanceof Element)) return;
  const product = event.target.closest('[data-edit-product]');
  if (product) {
    void services.openPosProductEditor(product.getAttribute('data-edit-product') ?? '');
    return;
  }
  // The scale labels are a tab and a tool at once; the tools area opens them.
  const tab = event.target.closest('[data-tab]:not([data-tools-tab])')?.getAttribute('data-tab');
  if (tab) {
    event.preventDefault();
    follow(services.switchTab(tab), (error) => services.handleTabLoadFailure(tab, error));
  }
}

const subTabs: readonly (readonly [attribute: string, open: (target: string) => Promise<void>])[] = [
  ['data-purchase-tab', (target) => services.openPurchase(target)],
  ['data-management-tab', (target) => services.openManagement(target)],
  ['data-team-tab', (target) => services.openTeam(target)],
  ['data-tools-tab', (target) => services.openTools(target)],
  ['data-rate-tab', (target) => services.openRate(target)],
  ['data-sales-tab', openSalesPage],
];
const subTabSelector = subTabs.map(([attribute]) => `[${attribute}]`).join();

function openSalesPage(target: string): Promise<void> {
  if (target === 'details') services.clearSelectedSalesDocument();
  return services.openSales(target);
}

/** Buttons anywhere on the page that name a page of an area, above all those of the areas' own bars. */
function openClickedSubTab(event: MouseEvent): void {
  const button = event.target instanceof Element ? event.target.closest(subTabSelector) : null;
  if (!button) return;
  event.preventDefault();
  for (const [attribute, open] of subTabs) {
    const target = button.getAttribute(attribute);
    if (target !== null) follow(open(target), showFailure);
  }
}

export function startClickDispatcher(): void {
  document.addEventListener('click', dispatchMainPageClick);
  document.addEventListener('click', openClickedSubTab);
  document.querySelector('#headerAccountButton')?.addEventListener('click', () => {
    services.openManagement('profile').catch(showFailure);
  });
}
