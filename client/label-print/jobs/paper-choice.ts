import type { LabelPrintItem, LabelPrintJob, LabelPrintPage, PaperConfirmation } from '../../../contract/label-print';
import type { Id } from '../../../contract/values';
import { awaitingPaper } from '../jobs-steps/statuses';

/** Labels that the user has said are missing, by product or by place on a sheet. Paper usually comes out. */
const missing = new Set<Id>();

export const isOut = (id: Id): boolean => !missing.has(id);

export function setOut(id: Id, isOnPaper: boolean): void {
  if (isOnPaper) missing.delete(id);
  else missing.add(id);
}

export const openSlots = ({ slots, confirmed_slots }: LabelPrintPage): Id[] =>
  slots.map(({ slot_id }) => slot_id).filter((slot) => !confirmed_slots.includes(slot));

export const isOpenItem = ({ status, copies, confirmed_copies }: LabelPrintItem): boolean =>
  awaitingPaper.has(status) && confirmed_copies < copies;

/** Labels come out one after another: when the paper ends or the printer stops, all others are missing. */
export function setMissingFrom({ items, pages }: LabelPrintJob, id: Id): void {
  const lines = pages
    ? pages.map((page) => ({ id: page.page_id, labels: openSlots(page) }))
    : items.filter(isOpenItem).map(({ item_id }) => ({ id: item_id, labels: [item_id] }));
  const first = lines.findIndex((line) => line.id === id);
  for (const label of lines.slice(first).flatMap(({ labels }) => labels)) setOut(label, false);
}

/** What has come out as far as the user has said, and nobody has confirmed yet. */
export function paperToConfirm({ items, pages }: LabelPrintJob): PaperConfirmation['items'] {
  if (!pages)
    return items
      .filter((item) => isOpenItem(item) && isOut(item.item_id))
      .map(({ item_id, copies }) => ({ item_id, confirmed_copies: copies }));
  return pages
    .filter(({ status }) => awaitingPaper.has(status))
    .map((page) => ({ page_id: page.page_id, slots: openSlots(page).filter(isOut) }))
    .filter(({ slots }) => slots.length > 0);
}

/** Products, or labels on sheets. */
export const countOf = (paper: PaperConfirmation['items']): number =>
  paper.reduce((count, entry) => count + ('slots' in entry ? entry.slots.length : 1), 0);

export const missingCount = ({ items, pages }: LabelPrintJob): number =>
  pages
    ? pages.reduce((count, page) => count + openSlots(page).length, 0)
    : items.filter(({ copies, confirmed_copies }) => confirmed_copies < copies).length;
