import type { LabelPrintScope, PrinterProfile, PrintTarget } from '../../../contract/label-print';
import { $ } from '../../core/dom';
import { errorMessage } from '../../core/requests/error';
import { services } from '../../core/services';
import { readAgainOnceConnected } from '../../ui/look/unread';
import { ensureBuiltinDefaultPrinter } from '../phone-connection/builtin-printer';
import { phoneTarget } from '../phone-port/phone';
import { defaultPrinterId } from '../workbench-printer/default-printer';
import { renderTargets } from '../workbench-printer/output-choice';
import { renderProfiles, selectDefaultProfile, takeProfiles } from '../workbench-printer/profile-choice';
import { callLabelPrintApi } from '../workbench-state/api';
import { accountContext } from '../workbench-state/context';
import { page } from '../workbench-state/page';
import { setStatus } from '../workbench-state/status';
import { isLabelPageShown } from '../workbench-state/sub-pages';
import { showObstacle } from './obstacle';
import { selectOnlyPrinter } from './template-library';

const toTryAgain = '；也可以点击“重新加载”再试。';

/** Not yet where the page is still on its way from one shop to another: it would be answered for the former. */
export function belongsToSomebody(): boolean {
  const { resource_id: database, former_resource_id: former, logged_in: staffSignedIn } = accountContext();
  return (Boolean(database) && !former) || staffSignedIn === true;
}

const failureOf = (read: PromiseSettledResult<unknown>): string =>
  read.status === 'rejected' ? errorMessage(read.reason) : '';

/** A phone prints on its own printers. It asks for the shop's computers only where one of them is its default. */
async function readTargets(profiles: Promise<{ profiles?: PrinterProfile[] }>): Promise<PrintTarget[]> {
  const phone = phoneTarget();
  if (phone && !isOnComputer((await profiles.catch(() => null))?.profiles ?? [])) return [phone];
  const { targets = [] } = await callLabelPrintApi('targets');
  return phone ? [phone, ...targets.filter(({ id }) => id !== phone.id)] : targets;
}

/** An unreadable choice is said later, when it is looked for. */
function isOnComputer(profiles: readonly PrinterProfile[]): boolean {
  try {
    const id = defaultPrinterId();
    return profiles.some((profile) => profile.id === id && profile.target_kind === 'WINDOWS_QUEUE');
  } catch {
    return false;
  }
}

/** The devices that print, and how each of them does it. */
async function loadPrinters(isCurrent: () => boolean): Promise<void> {
  const reading = callLabelPrintApi('profiles');
  const [targets, profiles] = await Promise.allSettled([readTargets(reading), reading]);
  if (!isCurrent()) return;
  if (targets.status === 'fulfilled') page.targets = targets.value;
  if (profiles.status === 'fulfilled') takeProfiles(profiles.value.profiles);
  page.targetsError = failureOf(targets);
  page.profilesError = failureOf(profiles);
  renderTargets();
  renderProfiles();
  services.renderPrinterList();
  const failures = [...new Set([page.targetsError, page.profilesError].filter(Boolean))];
  if (failures.length > 0) throw new Error(failures.join('；'));
}

/** Also when somebody comes back: the right to print may have been taken or given meanwhile. */
export async function readScope(): Promise<LabelPrintScope> {
  const scope = await callLabelPrintApi('scope');
  page.scope = scope;
  showObstacle();
  return scope;
}

async function load(isCurrent: () => boolean): Promise<void> {
  const { can_print } = await readScope();
  if (!can_print) return;
  await loadPrinters(isCurrent);
  if (!isCurrent() || !page.scope) return;
  await ensureBuiltinDefaultPrinter(page.scope, page.profiles);
  if (!isCurrent()) return;
  renderProfiles();
  // Empties the status line, where the job of before may have something to say.
  choosePrinter();
  await services.restoreLabelJob();
  if (!isCurrent()) return;
  page.initialised = true;
  services.updateLabelControls();
  if (isLabelPageShown()) services.showWaitingLabels();
}

/** An unreadable choice is no reason not to print. */
function choosePrinter(): void {
  try {
    if (!selectDefaultProfile()) selectOnlyPrinter();
  } catch (error) {
    setStatus(errorMessage(error), true);
  }
}

/** Once loading has failed, until it succeeds. */
export function showRetry(): void {
  const retry = $<HTMLButtonElement>('#lpRetry');
  if (!retry) return;
  // While it tries again, it stays where it was pressed.
  retry.hidden = !page.initialisationFailed && (retry.hidden || !page.initialisation);
  retry.disabled = page.initialisation !== null;
}

function showFailure(error: unknown): void {
  const message = errorMessage(error);
  page.initialisationFailed = true;
  if (!page.profilesError && message !== page.targetsError) page.profilesError = message;
  setStatus(`${message.replace(/。$/, '')}${toTryAgain}`, true);
  // A phone has its status in another place; this key is seen on all.
  readAgainOnceConnected($('#lpRetry'), error, initialise);
}

async function run(): Promise<void> {
  const { generation } = page;
  const isCurrent = () => generation === page.generation;
  if (page.initialisationFailed) setStatus('');
  Object.assign(page, { initialisationFailed: false, profilesError: '', targetsError: '' });
  try {
    await load(isCurrent);
  } catch (error) {
    if (isCurrent()) showFailure(error);
  }
}

function showProgress(): void {
  showRetry();
  // Its place says how far the loading is; the controls follow.
  services.renderLabelProducts();
}

/** Loads whose labels these are and what they are printed on, once for each account and database. */
export function initialise(): Promise<void> {
  if (page.initialisation) return page.initialisation;
  if (page.initialised || !belongsToSomebody()) return Promise.resolve();
  const running = run().finally(() => {
    if (page.initialisation !== running) return;
    page.initialisation = null;
    showProgress();
  });
  page.initialisation = running;
  showProgress();
  return running;
}
