/*
 * Draws the Bluetooth printers saved for this phone as cards, with the name and the connection
 * taken from page.phoneStatus. The keys only carry the address or the profile's id as data; the
 * click listener on the list reads these and acts.
 */
import type { PrinterProfile } from '../../../contract/label-print';
import { $, html, type Markup } from '../../core/dom';
import { printerCard, tickDefault } from '../printers/printer-card';
import { drawOnce } from '../printers-form/views';
import { page } from '../workbench-state/page';
import { isConnectedTo } from './model';
import { savedOnPhone } from './own-printers';
import { deviceAt } from './printer-lists';

function card(profile: PrinterProfile, defaultId: string): Markup {
  const { id, bluetooth_address: address } = profile;
  const isConnected = isConnectedTo(address, page.phoneStatus);
  // The key passes the address on, so a profile without one gets no key to connect, and neither
  // does the printer that is already connected.
  const connect =
    !isConnected && address && html`<button class="key" type="button" data-connect-saved="${address}">连接</button>`;
  return printerCard(
    {
      title: deviceAt(address, page.phoneStatus)?.name ?? '蓝牙打印机',
      detail: `${isConnected ? '蓝牙已连接' : '未连接'} · ${address || '地址未设置'}`,
      keys: html`${connect}<button class="key" type="button" data-printer-profile="${id}">设置</button>`,
      profile,
    },
    defaultId,
  );
}

/** The printers that this phone has printed with, the connected one first. */
export function renderSavedBluetoothPrinters(defaultId: string): void {
  const printers = savedOnPhone(defaultId);
  const block = $('#lpSavedBluetooth');
  // With no printers the whole block is hidden, but the list is still drawn, from an empty array.
  if (block) block.hidden = printers.length === 0;
  const list = $('#lpSavedBluetoothList');
  drawOnce(list, html`${printers.map((profile) => card(profile, defaultId))}`);
  tickDefault(list, defaultId);
}
