/*
 * Draws the printers of the shop's computers and, on request, reads them anew from the server. A
 * refresh runs as a page task: it fetches targets and profiles, stores them in the shared page
 * state, and the list is then drawn from that state. What went wrong is kept in page.targetsError,
 * so that a later success can clear its message.
 */
import { $, html, type Markup, rawHtml } from '../../core/dom';
import { errorMessage } from '../../core/requests/error';
import { services } from '../../core/services';
import { phoneTarget } from '../phone-port/phone';
import { printerCard, tickDefault } from '../printers/printer-card';
import { drawOnce } from '../printers-form/views';
import { renderTargets } from '../workbench-printer/output-choice';
import { takeProfiles } from '../workbench-printer/profile-choice';
import { callLabelPrintApi } from '../workbench-state/api';
import { currentContextKey } from '../workbench-state/context';
import { page } from '../workbench-state/page';
import { setStatus } from '../workbench-state/status';
import { runPageTask } from '../workbench-state/tasks';
import { type ComputerPrinter, computerPrinters } from './printer-lists';

const none = html`<li class="lp-nothing">未发现电脑打印机，请检查本店电脑连接后点击“刷新电脑”。</li>`;
const changed = '用户或商品数据库已改变，请重新加载';

/**
 * A listed printer that is unavailable but has a profile reads "当前不可用 · 已保存设置"; one that is not
 * listed asks for a refresh instead.
 */
function stateText({ isAvailable, isListed, profile }: ComputerPrinter): string {
  const state = isListed ? '当前不可用' : '没有找到，请点“刷新电脑”';
  return `${isAvailable ? '可用' : state}${profile ? ' · 已保存设置' : ''}`;
}

function card(printer: ComputerPrinter, defaultId: string): Markup {
  const { name, target, targetId, isAvailable, profile } = printer;
  const data = profile ? html`data-computer-profile="${profile.id}"` : html`data-computer-queue="${name}"`;
  const off = !isAvailable && rawHtml(' disabled');
  const keys = html`<button class="key" type="button" ${data} data-target-id="${targetId}" data-available="${isAvailable}"${off}>${profile ? '设置' : '选择'}</button>`;
  const detail = `${target?.name ?? '店里的电脑'} · ${stateText(printer)}`;
  return printerCard({ title: name || '打印机', detail, keys, profile }, defaultId);
}

/** The printers of the shop's computers, which print for the phone, too. */
export function renderComputerPrinters(defaultId: string): void {
  const printers = computerPrinters(page.targets, page.profiles, { defaultId, chosenId: page.profile?.id ?? '' });
  const list = $('#lpPrinterList');
  drawOnce(list, printers.length === 0 ? none : html`${printers.map((printer) => card(printer, defaultId))}`);
  tickDefault(list, defaultId);
}

async function readComputers(): Promise<void> {
  // Both answers must arrive before anything is stored, so one failed request leaves the earlier
  // targets and profiles in place.
  const [{ targets = [] }, { profiles }] = await Promise.all([
    callLabelPrintApi('targets'),
    callLabelPrintApi('profiles'),
  ]);
  const phone = phoneTarget();
  // The phone's own entry replaces the server's entry of the same id and goes first: phone p with
  // targets a and p gives p, a.
  page.targets = phone ? [phone, ...targets.filter(({ id }) => id !== phone.id)] : targets;
  takeProfiles(profiles);
  renderTargets();
  // Clears the status only if it still shows the error of an earlier refresh, so other errors
  // stay. The comparison needs the old targetsError, which is emptied afterwards.
  if (page.statusIsError && page.statusText === page.targetsError) setStatus('');
  page.targetsError = '';
}

function takeFailure(error: unknown): void {
  page.targetsError = errorMessage(error);
  // In an unchanged context this returns and the caller throws the original error on. Otherwise
  // the page is marked as not initialised, so the next refresh goes through loadLabelPage, and the
  // new error replaces the original.
  if (currentContextKey() === page.contextKey) return;
  Object.assign(page, { initialised: false, initialisationFailed: true });
  throw new Error(changed);
}

/** Phones don't ask for them by themselves: most print on their own printer. */
export async function refreshComputers(): Promise<void> {
  if (page.busy || page.initialisation) return;
  if (!page.initialised) {
    await services.loadLabelPage();
    return;
  }
  // Noted before the task starts: a failure that arrives after the generation has changed is still
  // thrown, but leaves the new page state untouched.
  const { generation } = page;
  await runPageTask(async () => {
    try {
      await readComputers();
    } catch (error) {
      if (generation === page.generation) takeFailure(error);
      throw error;
    }
  });
  services.renderPrinterList();
}
