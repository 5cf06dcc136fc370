import type { PrinterProfile } from '../../../contract/label-print';
import { $, html, type Markup, rawHtml } from '../../core/dom';
import { blank } from '../../ui/look/blank';
import { icon } from '../../ui/look/icons';
import { defaultPrinterId, isUsableDefault } from '../workbench-printer/default-printer';
import { page } from '../workbench-state/page';
import { savedPrinters } from './device-lists';
import { drawDevices, showView } from './views';

const none = html`<li>${blank('blank', '还没有打印机', '点“添加打印机”，选择店里电脑上的打印机，再选标签纸的大小。')}</li>`;
const failed = html`<li>${blank('failed', '打印机没有加载成功', '请点上面的“重新加载”。')}</li>`;
const loading = html`<li class="lp-device" aria-label="正在加载打印机"><span class="bone"></span></li>`;

/** What can't be read is no choice; the page has said so. */
function keptDefault(): string {
  try {
    return defaultPrinterId();
  } catch {
    return '';
  }
}

function stateText({ target_device_id, queue_name }: PrinterProfile): string {
  const target = page.targets.find(({ id }) => id === target_device_id);
  if (!target) return '找不到这台电脑';
  const queue = target.queues.find(({ name }) => name === queue_name);
  const state = queue?.available ? '在线' : '当前不可用';
  return `${target.name} · ${target.online ? state : '不在线'}`;
}

function card(profile: PrinterProfile, isDefault: boolean): Markup {
  const { id, queue_name } = profile;
  return html`<li class="lp-device${isDefault && ' is-default'}">
    <p><b class="one-line">${queue_name || '打印机'}</b><small class="one-line">${stateText(profile)}</small></p>
    <label class="tick"><input type="radio" name="lpDefaultPrinter" data-default-printer="${id}"${!isUsableDefault(profile) && rawHtml(' disabled')}><i>${rawHtml(icon('check'))}</i>${isDefault ? '默认打印机' : '设为默认打印机'}</label>
    <button class="key dense" type="button" data-printer-profile="${id}">设置</button>
  </li>`;
}

function content(defaultId: string): Markup {
  if (!page.initialised) return page.initialisationFailed ? failed : loading;
  const printers = savedPrinters(page.profiles, defaultId, page.profile?.id);
  return printers.length === 0 ? none : html`${printers.map((profile) => card(profile, profile.id === defaultId))}`;
}

export function renderPrinterList(): void {
  const list = $('#lpPrinterList');
  const defaultId = keptDefault();
  drawDevices(list, content(defaultId));
  // A choice that the device didn't keep is taken back.
  for (const radio of list?.querySelectorAll<HTMLInputElement>('[data-default-printer]') ?? [])
    radio.checked = radio.dataset.defaultPrinter === defaultId;
  $('#lpAddDevice')?.classList.toggle('main', page.initialised && page.profiles.length === 0);
}

export function showPrinterHome(): void {
  showView('lpPrinterHome');
  renderPrinterList();
}

/** Who works by keyboard goes on from the printer whose settings were open. */
export function focusPrinter(id = ''): void {
  const printer = $(`[data-printer-profile="${CSS.escape(id)}"]`) ?? $('#lpAddDevice');
  printer?.focus({ preventScroll: true });
}
