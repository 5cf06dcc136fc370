import type { PrintTarget } from '../../../contract/label-print';
import { $ } from '../../core/dom';
import { hasPhonePort } from '../phone-port/calls';
import { phoneTarget } from '../phone-port/phone';
import { fillSelect } from '../workbench-state/fields';
import { page } from '../workbench-state/page';

const targetChoice = (): HTMLSelectElement | null => $('#lpTarget');
const queueChoice = (): HTMLSelectElement | null => $('#lpQueue');

const phoneId = (): string => phoneTarget()?.id ?? '';

/** The device that prints; a chosen one stays chosen while it is listed, and on a phone it is the phone itself. */
export function renderTargets(chosen = targetChoice()?.value ?? ''): void {
  const select = targetChoice();
  const choices = page.targets.map(({ id, name, online }) => [id, online ? name : `${name}（不在线）`] as const);
  fillSelect(select, choices, '请选择输出设备');
  if (select) select.value = page.targets.some(({ id }) => id === chosen) ? chosen : phoneId();
  renderQueues();
}

function show(id: string, isShown: boolean): void {
  const part = $(`#${id}`);
  if (part) part.hidden = !isShown;
}

/** Each kind of device asks for something else. */
function showOutputKind(targetId = ''): void {
  const isPhone = targetId !== '' && targetId === phoneId();
  show('lpBluetooth', hasPhonePort() && (isPhone || !targetId));
  show('lpWindowsQueue', !hasPhonePort() || (!isPhone && targetId !== ''));
  const protocol = $<HTMLSelectElement>('#lpProtocol');
  if (!protocol) return;
  protocol.disabled = !isPhone;
  if (targetId && !isPhone) protocol.value = 'WINDOWS_GDI';
  else if (protocol.value === 'WINDOWS_GDI' && hasPhonePort()) {
    protocol.value = 'TSPL';
    // Of the computer's printer; this one has its own.
    const dots = $<HTMLSelectElement>('#lpDpi');
    if (dots) dots.value = '';
  }
}

/** The printers of that computer. The chosen profile's own is among them also while it can't be found. */
function queuesOf(targetId = ''): PrintTarget['queues'] {
  const queues = page.targets.find(({ id }) => id === targetId)?.queues ?? [];
  const { target_device_id, queue_name = '' } = page.profile ?? {};
  const isMissing = target_device_id === targetId && queue_name && !queues.some(({ name }) => name === queue_name);
  return isMissing ? [...queues, { name: queue_name, available: false }] : queues;
}

export function renderQueues(chosen = queueChoice()?.value ?? ''): void {
  const select = queueChoice();
  const queues = queuesOf(targetChoice()?.value);
  const choices = queues.map(({ name, available }) => [name, available ? name : `${name}（不可用）`] as const);
  fillSelect(select, choices, '请选择打印机');
  if (select) select.value = queues.some(({ name }) => name === chosen) ? chosen : '';
  showOutputKind(targetChoice()?.value);
}
