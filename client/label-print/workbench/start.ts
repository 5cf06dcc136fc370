import { startImmediatePrint } from '../immediate/start';
import { startOutbox } from '../outbox/start';
import { followOtherPages } from './other-pages';
import { startWorkbench } from './workbench';

/** Shelf labels: which products need one, how it looks, and the paper that comes out. */
export function start(): void {
  startWorkbench();
  // Labels of products that are being saved
  startImmediatePrint();
  followOtherPages();
  startOutbox();
}
