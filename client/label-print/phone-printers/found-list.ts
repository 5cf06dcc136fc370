/*
 * Draws the list of Bluetooth printers from the phone's last known state. Devices are split into
 * the connected one, those found nearby and those only known from earlier pairing, and each
 * becomes a card with one button. Without devices, a sentence or placeholder says why the list is
 * empty. The buttons carry the device id, and no press is handled here.
 */
import { $, html, type Markup, setOptionalTextContent } from '../../core/dom';
import type { PrinterState } from '../../core/host/bridges';
import { blank } from '../../ui/look/blank';
import { hasPhonePort } from '../phone-port/calls';
import { printerCard } from '../printers/printer-card';
import { drawOnce } from '../printers-form/views';
import { page } from '../workbench-state/page';

type Device = PrinterState['devices'][number];

const texts = {
  noPort: '这个版本的手机应用还不能连接蓝牙打印机，请先更新应用。',
  notFound: '未找到打印机候选。打开打印机蓝牙，并将手机靠近打印机。请核对设备名称或重新搜索。',
};
const firstUse = blank('blank', '还没有连接打印机', '打开打印机的电源，放在手机旁边，再点下面的“搜索蓝牙打印机”。');
/**
 * Two grey rows stand in for results during a search; they are hidden from screen readers, as they
 * say nothing.
 */
const searching = html`<li class="lp-device" aria-hidden="true"><p><span class="bone"></span></p></li>`;

/**
 * A paired device that the search didn't find is called unconfirmed, as pairing doesn't tell
 * whether it is near. For the connected one this is left out, and its button leads to the settings
 * instead of connecting.
 */
function card({ id, name, tail, bonded, discovered }: Device, isConnected: boolean): Markup {
  const place = discovered ? `在附近${bonded ? ' · 已配对' : ''}` : '已配对 · 未确认在附近';
  return printerCard({
    title: name,
    detail: `${isConnected ? '已连接' : place} · ${tail}`,
    keys: html`<button class="key" type="button" data-connect-device="${id}">${isConnected ? '设置' : '连接'}</button>`,
  });
}

function group(title: string, devices: readonly Device[], connectedId = ''): Markup | false {
  // A group without devices yields false, so no heading is left standing alone.
  if (devices.length === 0) return false;
  return html`<li class="lp-device-group">${title}</li>${devices.map((device) => card(device, device.id === connectedId))}`;
}

/**
 * The order counts: an app that can't reach printers says so first, a running search shows
 * placeholders, and only a finished search may say that nothing was found.
 */
function emptyText(state: PrinterState | null, wasSearched: boolean): Markup {
  if (!hasPhonePort()) return html`<li class="lp-nothing">${texts.noPort}</li>`;
  if (state?.phase === 'scanning') return html`${searching}${searching}`;
  return wasSearched ? html`<li class="lp-nothing">${texts.notFound}</li>` : html`<li>${firstUse}</li>`;
}

/** What the phone knows and what its search has found. */
export function renderDiscoveryList(isShown: boolean, wasSearched: boolean): void {
  const { phoneStatus: state } = page;
  // Before the phone has answered, state is null and this gives no devices and an empty id.
  const { devices = [], connected_id = '' } = state ?? {};
  // The connected device is taken out of both other groups, so a device that is also discovered
  // isn't listed twice.
  const connected = devices.filter(({ id }) => id === connected_id);
  const nearby = devices.filter(({ id, discovered }) => discovered && id !== connected_id);
  const known = devices.filter(({ id, discovered }) => !discovered && id !== connected_id);
  const place = $('#lpFoundDevices');
  if (place) place.hidden = !isShown;
  // Paired is counted across the groups and may overlap with nearby. With one connected, one found
  // and one only known from before, the line says 2 nearby and 1 paired.
  const paired = devices.filter(({ discovered, bonded }) => bonded || !discovered);
  const count = `附近 ${connected.length + nearby.length} 台 · 已配对 ${paired.length} 台`;
  setOptionalTextContent('lpDeviceCount', isShown && devices.length > 0 ? count : '');
  const groups = [
    group('已连接的打印机', connected, connected_id),
    group('本次搜索到的打印机（请核对型号）', nearby),
    group('以前配对过的打印机', known),
  ];
  // The reason for an empty list is asked for only when there are no devices at all.
  drawOnce($('#lpDeviceList'), devices.length === 0 ? emptyText(state, wasSearched) : html`${groups}`);
}
