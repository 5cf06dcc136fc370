import { paymentNoticesBase } from '../../../contract/payment-notices';
import { holdCurrent } from '../../core/current';
import { $, html, setHtml } from '../../core/dom';
import { isRecord } from '../../core/json-record';
import { errorMessage } from '../../core/requests/error';
import { services } from '../../core/services';
import { blank } from '../../ui/look/blank';
import { setBanner } from '../console-state/banner';
import { consolePanel, currentScope, isAccessRefused, isConsoleVisible, isSummaryMode } from '../console-state/place';
import { askPayments } from '../console-state/requests';
import { mpConsole } from '../console-state/state';
import { showInterruption } from '../console-state/status';
import { askForChanges } from './shared-question';

/** A server in trouble must not be asked without end; on the phone, not as often. */
const pauseAfterFailureMs = 3000;
const phonePauseAfterFailureMs = 10_000;
const pauseAfterOddReplyMs = 5000;
const syncLookMs = 1000;
const drainMs = 10;
const betweenQuestionsMs = 20;
const mostEvents = 100;

let timer: ReturnType<typeof setTimeout> | undefined;
let question: AbortController | null = null;

export function stopChangeFeed(): void {
  clearTimeout(timer);
  timer = undefined;
  question?.abort();
  question = null;
  window.VarnoMPHistory?.stop();
}

function after(ms: number, step: () => unknown): void {
  clearTimeout(timer);
  timer = setTimeout(() => {
    timer = undefined;
    step();
  }, ms);
}

const load = (): Promise<void> => window.VarnoMPBroadcast?.load(true) ?? Promise.resolve();

/** Somebody looks at the payments, or wants to hear of them while he works elsewhere on this page. */
export function mayListen(): boolean {
  if (document.hidden) return false;
  const { snapshot, settings } = mpConsole;
  // While nothing could be read yet, nobody knows whether there is an account.
  const isConnected = snapshot?.configured !== false;
  return isConsoleVisible() || (isConnected && (settings?.speech || settings?.notifications) === true);
}

/** Access to the payments has ended: nothing is asked any more until somebody opens them again. */
export function endAccess(error: unknown): void {
  const message = errorMessage(error);
  services.resetConsole(message);
  setBanner(message, 'error');
  consolePanel()?.classList.add('mp-closed');
  const key = html`<button class="key" type="button" id="mpReadAgain">重新读取</button>`;
  // On the phone the line that says why stands beside the account, which goes.
  const reason = isSummaryMode() ? message : '';
  setHtml($('#mpViewContent'), blank('failed', '现在看不到收款资料', reason, key));
}

/** The line is cut. What comes meanwhile is announced once it is back. */
export function interruptChangeFeed(): void {
  resumeChangeFeedLater();
  showInterruption();
}

/** Goes on listening after a load that failed, when the server has had some time. */
export function resumeChangeFeedLater(): void {
  stopChangeFeed();
  if (mayListen()) after(isSummaryMode() ? phonePauseAfterFailureMs : pauseAfterFailureMs, load);
}

export function scheduleChangeFeed(): void {
  stopChangeFeed();
  const { snapshot } = mpConsole;
  if (isSummaryMode()) followSummary();
  else if (!mayListen()) return;
  else if (snapshot?.has_more_events || (snapshot?.events.length ?? 0) >= mostEvents) after(drainMs, load);
  else if (snapshot?.syncing) after(syncLookMs, load);
  else after(betweenQuestionsMs, listen);
}

function followSummary(): void {
  const { snapshot, scope } = mpConsole;
  window.VarnoMPHistory?.schedule({
    snapshot,
    current: () => mayListen() && scope === currentScope(),
    api: (path) => askPayments(path, { heldOpen: true, transientRetry: false }),
    base: paymentNoticesBase,
    load,
    revoke: endAccess,
  });
}

/** What was asked was for another shop. */
export function recheckScope(): void {
  resumeChangeFeedLater();
  services.checkConsoleScope();
}

async function listen(): Promise<void> {
  const isCurrent = holdCurrent(currentScope);
  const asking = new AbortController();
  question = asking;
  try {
    const reply: unknown = await askForChanges(mpConsole.snapshot?.change_cursor ?? 0, asking.signal);
    if (asking.signal.aborted) return;
    if (!isCurrent()) recheckScope();
    else if (!mayListen()) return;
    else if (isRecord(reply) && reply.changed === true) void load();
    else if (isRecord(reply) && Number.isFinite(reply.cursor)) scheduleChangeFeed();
    else after(pauseAfterOddReplyMs, load);
  } catch (error) {
    if (asking.signal.aborted) return;
    if (!isCurrent()) recheckScope();
    else if (isAccessRefused(error)) endAccess(error);
    else interruptChangeFeed();
  }
}
