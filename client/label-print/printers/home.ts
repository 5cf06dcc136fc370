/*
 * Draws the list of saved printers with the state of each and the mark of the default one. The
 * list is built afresh from the shared page state: profiles say which printers there are, targets
 * whether they can be reached. Until the page is initialised, a placeholder or the failure stands
 * there instead.
 */
import type { PrinterProfile } from '../../../contract/label-print';
import { $, html, type Markup } from '../../core/dom';
import { blank } from '../../ui/look/blank';
import { drawOnce, showView } from '../printers-form/views';
import { page } from '../workbench-state/page';
import { savedPrinters } from './device-lists';
import { keptDefault, printerCard, tickDefault } from './printer-card';

const none = html`<li>${blank('blank', '还没有打印机', '点“添加打印机”，选择店里电脑上的打印机，再选标签纸的大小。')}</li>`;
const failed = html`<li>${blank('failed', '打印机没有加载成功', '请点上面的“重新加载”。')}</li>`;
const loading = html`<li class="lp-device" aria-label="正在加载打印机"><span class="bone"></span></li>`;

function stateText({ target_device_id, queue_name }: PrinterProfile): string {
  const target = page.targets.find(({ id }) => id === target_device_id);
  if (!target) return '找不到这台电脑';
  const queue = target.queues.find(({ name }) => name === queue_name);
  // A queue that the computer doesn't report counts the same as one it reports as unavailable. An
  // offline computer hides both, since its queues say nothing then.
  const state = queue?.available ? '在线' : '当前不可用';
  return `${target.name} · ${target.online ? state : '不在线'}`;
}

function card(profile: PrinterProfile, defaultId: string): Markup {
  const keys = html`<button class="key dense" type="button" data-printer-profile="${profile.id}">设置</button>`;
  return printerCard({ title: profile.queue_name || '打印机', detail: stateText(profile), keys, profile }, defaultId);
}

function content(defaultId: string): Markup {
  if (!page.initialised) return page.initialisationFailed ? failed : loading;
  const printers = savedPrinters(page.profiles, defaultId, page.profile?.id);
  return printers.length === 0 ? none : html`${printers.map((profile) => card(profile, defaultId))}`;
}

export function renderPrinterList(): void {
  const list = $('#lpPrinterList');
  const defaultId = keptDefault();
  drawOnce(list, content(defaultId));
  // The cards' markup has no checked radio, so the tick is set on the live inputs after drawing.
  // This also undoes a tick that the user made but that wasn't stored.
  tickDefault(list, defaultId);
  $('#lpAddDevice')?.classList.toggle('main', page.initialised && page.profiles.length === 0);
}

export function showPrinterHome(): void {
  showView('lpPrinterHome');
  renderPrinterList();
}
