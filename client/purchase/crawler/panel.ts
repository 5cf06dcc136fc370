/*
 * Draws the wholesalers' cards and fills them from two readings, the schedules and the overview.
 * drawCards comes first, because `show` fills places that it finds in the document. `loads` tells
 * an older load that a newer one has begun, and `shownShop` tells when the cards still speak of
 * another shop.
 */
import { type CrawlerOverview, type CustomCrawler, crawlerPaths, type ShopAccounts } from '../../../contract/crawlers';
import { type CrawlerSchedule, purchasePaths, supplierNames } from '../../../contract/purchase';
import { readFor } from '../../core/current';
import { $, setHtml } from '../../core/dom';
import { errorStatus } from '../../core/requests/error';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { showUnreadLine } from '../../ui/look/unread';
import { initializeScheduleEditors } from '../crawler-schedules/editor';
import { crawlerScheduleHtml } from '../crawler-schedules/schedules';
import { presentShop } from '../present-shop';
import { isUnderWay } from '../run-states';
import { wholesalerCards } from '../wholesalers';
import { showAccounts } from './accounts';
import { showCustomCrawlers } from './added-pages';
import { wholesalerCard } from './card-markup';
import { isInUse, showLatestRuns } from './latest-runs';
import { keepShopAccounts } from './shop-accounts';

/** The page with all wholesalers, their schedules and what was read last. */

let loads = 0;
/** Whose wholesalers stand there; empty before any were read. */
let shownShop = '';
let pages: readonly CustomCrawler[] = [];

/**
 * The name of an added page is known only once `show` has kept the pages; until then its key is
 * returned.
 */
export const supplierLabel = (key: string): string =>
  supplierNames[key] ?? pages.find(({ supplier }) => supplier === key)?.name ?? key;

/**
 * Appends to the lists, so a second call would double the cards.
 */
export function drawCards(): void {
  for (const [list, isReadable] of [
    ['#crawlerCards', true],
    ['#crawlerCardsToCome', false],
  ] as const) {
    const cards = wholesalerCards.filter(({ branches }) => (branches !== undefined) === isReadable);
    $(list)?.insertAdjacentHTML('beforeend', cards.map((card) => wholesalerCard(card).text).join(''));
  }
  initializeScheduleEditors();
}

export async function loadSchedules(): Promise<void> {
  // If load 1 still waits when load 2 begins, `loads` is 2 and load 1 no longer counts as current,
  // neither for readFor nor for the ordering at the end.
  const load = ++loads;
  // Before asking, so that the other shop's data doesn't stand there during the wait.
  if (shownShop && shownShop !== presentShop()) showNothing();
  const ask = () =>
    Promise.all([
      services.api<CrawlerSchedule[]>(purchasePaths.crawlerSchedules),
      services.api<CrawlerOverview>(crawlerPaths.crawlers),
    ]);
  try {
    const answer = await readFor(presentShop, ask, () => load === loads);
    if (!answer) return;
    const [schedules, overview] = answer;
    show(schedules, overview);
    shownShop = presentShop();
    showProblem();
    followWhatRuns(overview);
  } catch (error) {
    // Without permission nothing may remain in view. After other failures the last reading stays,
    // with the problem line to explain it. The error is thrown on for callers that need to know.
    if (errorStatus(error) === 403) showNothing();
    showProblem(error);
    throw error;
  } finally {
    if (load === loads) showCardsInOrder();
  }
}

/**
 * The accounts may be missing, so that an emptied page counts them as unknown and not as
 * unconfigured.
 */
type Known = Omit<CrawlerOverview, keyof ShopAccounts> & Partial<ShopAccounts>;

function show(schedules: readonly CrawlerSchedule[], overview: Known): void {
  const { latest_runs, custom_crawlers } = overview;
  pages = custom_crawlers;
  // Order matters: the gists drawn by showLatestRuns read these accounts, and new cards must be in
  // place before their results can be filled.
  keepShopAccounts(overview);
  showAccounts();
  showCustomCrawlers(pages);
  for (const list of document.querySelectorAll<HTMLElement>('[data-schedule-list]')) {
    const own = schedules.filter(({ supplier }) => supplier === list.dataset.scheduleList);
    setHtml(list, crawlerScheduleHtml(own));
  }
  showLatestRuns(latest_runs);
  initializeScheduleEditors();
}

/** What stands there belongs to another shop, where the user is the owner. */
const showNothing = (): void => show([], { latest_runs: {}, custom_crawlers: [] });

function showProblem(error?: unknown): void {
  const line = $('#crawlerProblem');
  if (line) line.hidden = error === undefined;
  showUnreadLine(line, '没有读到采集情况', error, loadSchedules);
}

/** Started at another device, by a schedule, or before this page was opened. */
function followWhatRuns({ latest_runs }: CrawlerOverview): void {
  // One run is followed at a time, and one that is followed already isn't replaced.
  const running = Object.values(latest_runs).find((run) => run && isUnderWay(run));
  if (running && !state.currentRun) services.watchRun(running.id);
}

/** Once, before anybody has seen them: those in use first. Later none moves under the user's finger. */
function showCardsInOrder(): void {
  // aria-busy is the mark for “not yet ordered”. Once it is removed, this finds nothing and later
  // loads leave the order alone.
  const list = $('#crawlerCards[aria-busy="true"]');
  if (!list) return;
  const cards = [...list.querySelectorAll<HTMLElement>('[data-crawler-credential-card]')];
  // With cards a, b, c and only c in use, the order becomes c, a, b.
  const used = cards.filter(({ dataset }) => isInUse(dataset.crawlerCredentialCard ?? ''));
  list.replaceChildren(...used, ...cards.filter((card) => !used.includes(card)));
  list.removeAttribute('aria-busy');
}
