/*
 * Opens the simulated label printers once, when the module is loaded, and lists those within
 * reach; between them they cover both languages and both kinds of Bluetooth.
 */
import { isSunmi } from '../device';
import type { LabelPrinter } from './label-printer';
import { openPrinter } from './printer';

const belt = openPrinter({
  ...{ id: 'belt', name: 'Etiquetadora Q2', address: 'DC:0D:30:52:A1:4F', bonded: true },
  ...{ mode: 'classic', language: 'TSPL' },
});
const handy = openPrinter({
  ...{ id: 'hm', name: 'HM-A300L', address: '00:15:83:6E:07:C2', bonded: false },
  ...{ mode: 'ble', language: 'CPCL' },
});
/**
 * Opened on every device, but listed only where `isSunmi` holds.
 */
const builtin = openPrinter({
  ...{ id: 'builtin', name: '本机打印机', address: '02:58:00:00:00:01', bonded: true },
  ...{ mode: 'classic', language: 'TSPL', builtin: true, headMm: 48 },
});

/** The label printers around; the handheld's own on handhelds only. */
export const labelPrinters: readonly LabelPrinter[] = isSunmi ? [belt, handy, builtin] : [belt, handy];
