/*
 * Finds the printers of the shop's computers and offers them for adding. Reading the targets
 * replaces `page.targets`, from which the list is derived together with the saved profiles;
 * nothing found is kept here. The search runs as a page task when the user asks for it, and
 * quietly when the tab is merely opened again.
 */
import type { PrinterProfile } from '../../../contract/label-print';
import { $, html, type Markup, rawHtml } from '../../core/dom';
import { blank } from '../../ui/look/blank';
import { drawOnce, showView } from '../printers-form/views';
import { renderTargets } from '../workbench-printer/output-choice';
import { callLabelPrintApi } from '../workbench-state/api';
import { isLocked, page } from '../workbench-state/page';
import { setStatus } from '../workbench-state/status';
import { switchLabelPage } from '../workbench-state/sub-pages';
import { runPageTask } from '../workbench-state/tasks';
import { type FoundQueue, foundQueues, savedPrinters } from './device-lists';
import { renderPrinterList } from './home';
import { printerCard } from './printer-card';

const nothingFound = html`<li>${blank('blank', '暂未发现电脑打印机，请检查本店电脑连接和系统打印机。')}</li>`;

function card({ target, name, isAvailable, profile }: FoundQueue): Markup {
  const detail = `${target.name} · ${isAvailable ? '可用' : '当前不可用'}${profile ? ' · 已保存设置' : ''}`;
  const keys = html`<button class="key dense" type="button" data-choose-queue="${name}" data-target-id="${target.id}"${!isAvailable && rawHtml(' disabled')}>${profile ? '设置' : '添加'}</button>`;
  // No profile is handed over, so the card has no radio for the default: that choice belongs to
  // the list of saved printers.
  return printerCard({ title: name, detail, keys });
}

/**
 * With no default given, the profile in use wins among several settings for one queue, else the
 * one saved last.
 */
const known = (): PrinterProfile[] => savedPrinters(page.profiles, '', page.profile?.id);
const found = (): FoundQueue[] => foundQueues(page.targets, known());

export const savedFor = (targetId: string, queue: string): PrinterProfile | undefined =>
  found().find(({ target, name }) => target.id === targetId && name === queue)?.profile;

function showCount(text: string): void {
  const count = $('#lpDeviceCount');
  if (count) count.textContent = text;
}

function renderDiscoveryList(): void {
  const queues = found();
  showCount(`发现 ${queues.length} 台设备`);
  drawOnce($('#lpDeviceList'), queues.length === 0 ? nothingFound : html`${queues.map(card)}`);
}

async function readTargets(): Promise<void> {
  showCount('正在查找打印机…');
  try {
    page.targets = (await callLabelPrintApi('targets')).targets ?? [];
    renderTargets();
  } finally {
    // Drawn after a failure too: the targets are then the old ones, and the count replaces the
    // text about searching. The error still goes on to the caller.
    renderDiscoveryList();
  }
}

export const findPrinters = (): Promise<void> => runPageTask(readTargets);

/** Printers are switched on and off while the page stands. Without an answer the list says what was known. */
export function lookAgain(): void {
  // Runs outside the page's tasks, and a failure is dropped here. The list of saved printers is
  // redrawn only after an answer, as its states come from the targets.
  if (page.initialised) readTargets().then(renderPrinterList, () => {});
}

/** Looks at once for what has been plugged in since the page was opened. */
export async function openAddDevice(): Promise<void> {
  if (isLocked()) return;
  showView('lpDeviceWizard');
  setStatus('');
  // Shows what is known already, so the user needn't face an empty list while the search runs.
  renderDiscoveryList();
  await findPrinters();
}

/** From the page that prints: to the form that waits to be saved, or to the first printer. */
export function openPrinterSetup(): void {
  switchLabelPage('printers');
  // Unsaved settings stay on the screen, and a shop with saved profiles just gets the tab. The
  // search opens by itself only when neither is there.
  if (!page.settingsChanged && page.profiles.length === 0) void openAddDevice();
}
