import { type PromotionDirectory, promotionPaths } from '../../../contract/promotions';
import { connectionErrorText, isAccessLost, isConnectionFailure } from '../../core/connection-errors';
import { provide, services } from '../../core/services';
import { isPresentPlace } from '../../core/sessions/product-place';
import { currentPromotionScope, isOfPresentShop, promotionAccess } from '../access';
import { promotionLists } from '../lists';
import { readInForeground } from './foreground';

/** Reads the shop's activities, and tells whether they may be written: nothing may before that is sure. */

const slowMs = 12_000;

/** How the page's own reading stands. */
export const reading = {
  /** The activities of this shop have been read at least once. */
  isKnown: false,
  isRunning: false,
  isSlow: false,
  /** Nothing got there: once the connection is back, it is asked for again. */
  isCutOff: false,
  /** The page was left since the last read. */
  isStale: false,
  /** What was done last, said before the number of activities. */
  savedNotice: '',
};

let token = 0;
let inFlight: { scope: string; token: number; promise: Promise<void> } | null = null;
let slowTimer: ReturnType<typeof setTimeout> | undefined;
let draw = (): void => {};

function loadPromotionDirectory({ force = false } = {}): Promise<void> {
  const scope = currentPromotionScope();
  if (!force && inFlight?.token === token && isPresentPlace(inFlight.scope)) return inFlight.promise;
  token += 1;
  const own = token;
  const promise = readDirectory(scope, own).finally(() => {
    if (inFlight?.token === own) inFlight = null;
  });
  inFlight = { scope, token: own, promise };
  return promise;
}

/** Whoever asked first wants to know what holds in the end. */
const newestRead = (): Promise<void> | undefined => (inFlight?.token === token ? inFlight.promise : undefined);

async function readDirectory(scope: string, own: number): Promise<void> {
  const isNewest = (): boolean => own === token;
  const isCurrent = (): boolean => isNewest() && isPresentPlace(scope);
  begin(scope);
  try {
    const request = (): Promise<PromotionDirectory> =>
      services.api(promotionPaths.directory, { cache: 'no-store', preserveDatabaseSessionOnForbidden: true });
    const directory = await readInForeground(request, isNewest);
    if (isCurrent()) keep(directory);
  } catch (error) {
    if (isCurrent()) {
      promotionAccess.failure = connectionErrorText(error) || '门店活动没有读取成功';
      reading.isCutOff = isConnectionFailure(error) || isAccessLost(error);
    }
  }
  if (!isNewest()) return newestRead();
  // Another shop was chosen, or a page that has just opened has found its own.
  if (!isPresentPlace(scope)) return services.loadPromotionDirectory({ force: true });
  end();
  draw();
}

function begin(scope: string): void {
  if (!isOfPresentShop()) forgetShop();
  Object.assign(promotionAccess, { scope, writeScope: null, canManage: false, failure: '' });
  Object.assign(reading, { isRunning: true, isSlow: false, isStale: false, isCutOff: false });
  clearTimeout(slowTimer);
  slowTimer = setTimeout(() => {
    reading.isSlow = true;
    draw();
  }, slowMs);
  draw();
}

function forgetShop(): void {
  promotionLists.rules = [];
  Object.assign(reading, { isKnown: false, savedNotice: '' });
}

function keep({ items, resource_id, database_fingerprint, can_manage }: PromotionDirectory): void {
  if (!Array.isArray(items)) throw new Error('门店的活动资料不完整');
  promotionLists.rules = items;
  reading.isKnown = true;
  promotionAccess.writeScope = resource_id && database_fingerprint ? { resource_id, database_fingerprint } : null;
  promotionAccess.canManage = can_manage !== false;
}

function end(): void {
  clearTimeout(slowTimer);
  Object.assign(reading, { isRunning: false, isSlow: false });
}

function adoptPromotionDirectory(directory: PromotionDirectory, scope: string): void {
  token += 1;
  end();
  Object.assign(promotionAccess, { scope, failure: '' });
  keep(directory);
}

/** The activities stay, to be shown at once the next time; whether they may be written is asked anew then. */
export function forgetVerification(): void {
  token += 1;
  end();
  Object.assign(reading, { isStale: true, savedNotice: '' });
  Object.assign(promotionAccess, { writeScope: null, canManage: false, failure: '' });
}

/** `changed` draws the page whenever a read begins, ends or takes long. */
export function startReading(changed: () => void): void {
  draw = changed;
  provide({ loadPromotionDirectory, adoptPromotionDirectory });
}
