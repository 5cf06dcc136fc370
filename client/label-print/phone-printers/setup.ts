import { page } from '../workbench-state/page';
import { switchLabelPage } from '../workbench-state/sub-pages';
import { lookAtPrinter } from './connection';
import { addPhonePrinter } from './home';

/** From the page that prints: to the phone's printers, and looks for one when there is none yet. */
export function openPhonePrinterSetup(): void {
  switchLabelPage('printers');
  const hasNone = page.initialised && page.profiles.length === 0 && !page.settingsChanged;
  void (hasNone ? addPhonePrinter() : lookAtPrinter());
}
