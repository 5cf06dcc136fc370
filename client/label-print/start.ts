import { startImmediatePrint } from './immediate/start';
import { startOutbox } from './outbox/start';
import { followOtherPages } from './workbench/other-pages';
import { startWorkbench } from './workbench/workbench';

/**
 * Shelf labels: which products need one, how it looks, and the paper that comes out.
 *
 * - `workbench/` The page that prints labels: who may use it, its tabs, leaving it
 * - `workbench-state/` What its parts share: whose labels, which products, which printer, what to say
 * - `workbench-printer/` Which printer and which layout are used unless somebody chooses others?
 * - `picker/` Which products need a label?
 * - `picker-table/` The list of products to choose from, as the user has arranged it
 * - `picker-phone/` Finding those products on a phone, by typing, camera or scanner
 * - `jobs-preview/` What will come out of the printer, and how many of each?
 * - `jobs-steps/` From the print key to the paper, also when the line breaks in between
 * - `jobs/` Did every label come out? What is missing is printed again
 * - `printers/` Finding the shop's printers and adding one
 * - `printers-form/` What a printer has to know: its paper, and the layout that it prints
 * - `drawing/` A label dot by dot: prices, bars and letters. The server draws with it too
 * - `page-drawing/` Drawing labels in a page, for phones that print by themselves
 * - `phone-port/` What the phone's app can be asked about its printer
 * - `phone-connection/` Getting the phone's printer ready, unnoticed where that can be
 * - `phone-printers/` The printers of a phone: its own, one on the belt, those of the shop's computers
 * - `phone-flow/` The printing page on a phone, where one press is to be enough
 * - `from-editor/` The label of a product that was just saved
 * - `immediate/` The label of a product that is still being saved: it is out when the next one is scanned
 * - `outbox/` Labels that are still due since the database or the printer was away
 * - `connection-panel/` Connecting a printer from a page without this workbench, which includes `printer-connection.js`
 */
export function start(): void {
  startWorkbench();
  // Labels of products that are being saved
  startImmediatePrint();
  followOtherPages();
  startOutbox();
}
