import { type CheckoutCatalog, checkoutPaths } from '../../../contract/checkout';
import { withinAnswerLimit } from '../../core/requests/answer-limit';
import { count } from '../../ui/numbers/amounts';
import type { CatalogRefresh } from '../services';
import { setMessage } from '../session/message';
import { checkoutApi, despiteRenewal } from '../session/request';
import { currentCheckoutScope, scopeIdentityKey } from '../session/scope';
import { checkout } from '../state';
import { beginCatalogueReading, hearsEveryChange, isCatalogueMissed, missCatalogue } from './announced';
import { persistCatalog } from './kept';
import { reloadCatalog } from './loading';
import { renderCatalogStatus } from './status';
import { inTurn } from './turns';

/** The one that runs in the background, and for whom. */
let quietRefresh: { identity: string; done: Promise<boolean> } | null = null;

/**
 * Brings the shop's products to this device; true when they are in use. What fails leaves those in use that are here. In the
 * background one refresh serves all who ask, and none is needed while the page hears of every change.
 */
export function refreshCatalog(options: CatalogRefresh = {}): Promise<boolean> {
  const { quiet = false, ...steps } = options;
  const read = (): Promise<boolean> =>
    inTurn(async () => {
      const isRead = await refresh(options);
      if (!isRead) missCatalogue();
      return isRead;
    });
  if (!quiet || Object.keys(steps).length > 0) return read();
  const identity = scopeIdentityKey();
  if (quietRefresh?.identity === identity) return quietRefresh.done;
  if (checkout.catalog && hearsEveryChange()) return Promise.resolve(true);
  const running = { identity, done: read() };
  quietRefresh = running;
  return running.done.finally(() => {
    if (quietRefresh === running) quietRefresh = null;
  });
}

async function refresh({
  quiet = false,
  requestCatalog = requestWholeCatalog,
  persistCatalog: persist = persistCatalog,
  reloadCatalog: reload = reloadCatalog,
}: CatalogRefresh): Promise<boolean> {
  const scope = currentCheckoutScope();
  const identity = scopeIdentityKey(scope);
  const isCurrent = (): boolean => scopeIdentityKey() === identity;
  try {
    const catalog = await requestCatalog();
    if (!isCurrent() || !(await persist(catalog, scope)) || !isCurrent()) return false;
    await reload();
    if (!isCurrent()) return false;
    renderCatalogStatus();
    if (!quiet) setMessage(`商品资料已更新，共 ${count(catalog.product_count)} 件商品。`, 'success');
    return true;
  } catch (error) {
    if (!isCurrent()) return false;
    // What is kept here is still good; should it be unreadable too, the failure that counts is the first.
    await reload().catch(() => {});
    if (!quiet && isCurrent()) tellFailure(error);
    return false;
  }
}

function tellFailure(error: unknown): void {
  const { size } = checkout.products;
  if (size > 0) setMessage(`没有更新成功，继续使用这台设备上的 ${count(size)} 件商品。`);
  else setMessage(`更新失败：${error instanceof Error ? error.message : '请重试'}`, 'error');
}

/** Without it a till whose reading failed would ask yesterday's prices until somebody changes another one. */
export async function makeUpForMissedCatalog(): Promise<void> {
  if (checkout.catalog && isCatalogueMissed()) await refreshCatalog({ quiet: true });
}

/** Tens of thousands of products on a slow line. */
const longestReadingMs = 5 * 60_000;

const requestWholeCatalog = (): Promise<CheckoutCatalog> =>
  despiteRenewal(() => {
    beginCatalogueReading();
    return withinAnswerLimit(
      (signal) => checkoutApi<CheckoutCatalog>(checkoutPaths.catalog, { backgroundRead: true, signal }),
      longestReadingMs,
    );
  });
