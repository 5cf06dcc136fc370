import { $ } from '../../core/dom';
import { state } from '../../core/state';
import type { SortedReport } from '../published';

/** After a page was turned: whoever pressed the key below a list wants to read on from its beginning. */
export function scrollSalesPageToStart(kind: SortedReport): void {
  if (state.salesTarget !== kind) return;
  const isStill = matchMedia('(prefers-reduced-motion: reduce)').matches;
  const start = $(kind === 'documents' ? '#salesDocumentsListDetails' : '#salesDetailsStats');
  start?.scrollIntoView({ block: 'start', behavior: isStill ? 'auto' : 'smooth' });
}
