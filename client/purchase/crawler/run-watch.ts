/*
 * Asks the server about one run at intervals until it has ended, tells how it ended and reads
 * again the lists it changed. The id in the shared state says which run is followed: after every
 * wait poll compares it with its own and stops silently when another has taken over. A card's
 * button starts a run and hands its id to the same watching. The region chosen on a card is kept
 * in storage and selected again once the cards are drawn.
 */
import { type CrawlStarted, purchasePaths, type ResultRun } from '../../../contract/purchase';
import type { Id } from '../../../contract/values';
import { errorStatus } from '../../core/requests/error';
import { isInDoubt } from '../../core/requests/refusals';
import { showFailure } from '../../core/requests/show-failure';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { readText, writeText } from '../../core/storage';
import { count } from '../../ui/numbers/amounts';
import { presentShop } from '../present-shop';
import { isUnderWay, stateWord } from '../run-states';
import { showRun } from './latest-runs';

/** Follows one reading of prices until it ends; a newer one takes its place. */

const pollMs = 5000;
const hiddenPollMs = 10_000;

/** Where the run is that is being followed; empty while the page starts. */
let shopOfRun = '';

/**
 * The timer of an older run isn't stopped here. Should it still fire, poll finds another id and
 * returns.
 */
export function watchRun(runId: Id): void {
  if (state.currentRun === runId) return;
  state.currentRun = runId;
  shopOfRun = presentShop();
  void poll(runId);
}

function pollLater(runId: Id, delay: number): void {
  // One timer serves whatever run is followed, so setting it anew drops the look that was waiting.
  clearTimeout(state.pollTimer ?? undefined);
  state.pollTimer = window.setTimeout(() => void poll(runId), delay);
}

async function poll(runId: Id): Promise<void> {
  if (state.currentRun !== runId) return;
  // A hidden page asks nothing and looks again every ten seconds, so an end may be told up to ten
  // seconds after the page is seen again.
  if (document.hidden) return pollLater(runId, hiddenPollMs);
  try {
    const run = await services.api<ResultRun>(`${purchasePaths.crawlerRuns}/${encodeURIComponent(runId)}`);
    // Another run may have been chosen during the request; its card and timer must not be touched
    // by this reply.
    if (state.currentRun !== runId) return;
    showRun(run);
    if (isUnderWay(run)) return pollLater(runId, pollMs);
    state.currentRun = null;
    reportEnd(run);
  } catch (error) {
    if (state.currentRun !== runId) return;
    // Cleared before the cards are read again, since watchRun would ignore the same id while it
    // still stood here.
    state.currentRun = null;
    // Another shop, chosen meanwhile, knows nothing of it.
    if (!shopOfRun || shopOfRun === presentShop()) showFailure(error);
    if (errorStatus(error) === 0) await followAgain();
    return;
  }
  // Outside the try, so that a failed reload is shown but not taken for a failed poll.
  await reloadWhatItChanged().catch(showFailure);
}

/** The line was gone for a moment: the cards say how the run really goes, and follow it, or that they can't be read. */
async function followAgain(): Promise<void> {
  if (state.purchaseTarget === 'crawler') await services.loadSchedules().catch(() => {});
}

/**
 * Without a text from the server the word for the state stands in brackets. A partial reading
 * gives a plain notice, other unfinished ends an error.
 */
function reportEnd({ supplier, status, error, processed_count }: ResultRun): void {
  const name = services.supplierLabel(supplier);
  if (status === 'completed') services.notice(`${name} 采集完成，共 ${count(processed_count)} 件`);
  else services.notice(`${name}：${error || `采集没有完成（${stateWord(status)}）`}`, status !== 'partial');
}

/**
 * The dashboard and the result runs are read for every target, then the list on view. If the first
 * reading fails, the rest is left out.
 */
async function reloadWhatItChanged(): Promise<void> {
  await services.loadDashboard();
  await services.loadResultRuns();
  if (state.purchaseTarget === 'results') await services.loadResults();
  else if (state.purchaseTarget === 'crawler') await services.loadSchedules();
  else if (state.purchaseTarget === 'history') await services.loadRuns();
}

const branchKey = 'varno-crawler-target-v1';

const branchChoices = (): HTMLSelectElement[] => [...document.querySelectorAll<HTMLSelectElement>('[data-run-branch]')];

/**
 * Joins card and region, as in "luvik|Interior", so that a region of the same name on another card
 * doesn't match.
 */
const targetOf = (choice: HTMLSelectElement, branch: string): string =>
  `${choice.closest('[data-crawler-credential-card]')?.getAttribute('data-crawler-credential-card')}|${branch}`;

/** A shop lies in one region, and always asks for the prices of that one. */
export function rememberRunBranch({ target }: Event): void {
  // Changes of other fields arrive here too and match no choice. There is one stored entry, so a
  // choice on another card replaces it.
  const choice = branchChoices().find((each) => each === target);
  if (choice) writeText(branchKey, targetOf(choice, choice.value));
}

export function restoreRunBranch(): void {
  const remembered = readText(branchKey);
  for (const choice of branchChoices()) {
    // With nothing stored, or a region no longer offered, no option matches and the card keeps its
    // own selection.
    const branch = [...choice.options].find(({ value }) => targetOf(choice, value) === remembered);
    if (branch) branch.selected = true;
  }
}

const unansweredStart = '没有收到答复，不知道是否已经开始采集。可以再按一次，不会重复采集。';

/** Reads a wholesaler's prices at once. */
export async function runSupplierNow(supplier: string, button: HTMLButtonElement): Promise<void> {
  const card = button.closest('[data-crawler-credential-card]');
  // A card without a choice of region sends null, and the notice then names the supplier alone.
  const branch = card?.querySelector<HTMLSelectElement>('[data-run-branch]')?.value ?? null;
  const label = button.textContent;
  button.disabled = true;
  button.textContent = '正在开始…';
  try {
    const { run_id } = await services.api<CrawlStarted>(purchasePaths.crawlerRuns, {
      method: 'POST',
      json: { supplier, branch },
    });
    services.notice(`${[services.supplierLabel(supplier), branch].filter(Boolean).join(' · ')} 开始采集`);
    services.watchRun(run_id);
  } catch (error) {
    if (isInDoubt(error)) services.notice(unansweredStart, true);
    else showFailure(error);
  } finally {
    // Freed as soon as the start is answered or has failed, not when the run ends.
    button.disabled = false;
    button.textContent = label;
  }
}
