import type { LabelPrintItem, LabelPrintJob, LabelPrintPage, PaperConfirmation } from '../../../contract/label-print';
import type { Id } from '../../../contract/values';
import { awaitingPaper } from '../jobs-steps/statuses';

/** Whether a label has come out, as far as the user has said; by product or by place on a sheet. */
const said = new Map<Id, boolean>();

/** The printer had the labels, and has a problem; or nobody knows how far it came. */
const isInDoubt = ({ status, problem }: LabelPrintJob): boolean =>
  status === 'DELIVERY_UNCERTAIN' || (status === 'SUBMITTED_TO_OS' && Boolean(problem));

/** Paper usually comes out. In doubt only what the user has seen counts. */
export const isOut = (job: LabelPrintJob, id: Id): boolean => said.get(id) ?? !isInDoubt(job);

export function setOut(id: Id, isOnPaper: boolean): void {
  said.set(id, isOnPaper);
}

export const openSlots = ({ slots, confirmed_slots }: LabelPrintPage): Id[] =>
  slots.map(({ slot_id }) => slot_id).filter((slot) => !confirmed_slots.includes(slot));

export const isOpenItem = ({ status, copies, confirmed_copies }: LabelPrintItem): boolean =>
  awaitingPaper.has(status) && confirmed_copies < copies;

/** Products or sheets whose paper nobody has confirmed, with their labels. */
const openLines = ({ items, pages }: LabelPrintJob): { id: Id; labels: Id[] }[] =>
  pages
    ? pages
        .filter(({ status }) => awaitingPaper.has(status))
        .map((page) => ({ id: page.page_id, labels: openSlots(page) }))
    : items.filter(isOpenItem).map(({ item_id }) => ({ id: item_id, labels: [item_id] }));

/** Labels come out one after another: when the paper ends or the printer stops, all others are missing, and only they. */
export function setMissingFrom(job: LabelPrintJob, id: Id): void {
  const lines = openLines(job);
  const first = lines.findIndex((line) => line.id === id);
  for (const [place, { labels }] of lines.entries())
    for (const label of labels) setOut(label, place < first && said.get(label) !== false);
}

const openLabels = (job: LabelPrintJob): Id[] => openLines(job).flatMap(({ labels }) => labels);

export function setAllOut(job: LabelPrintJob): void {
  for (const label of openLabels(job)) setOut(label, true);
}

/** Labels in doubt of which the user hasn't said anything: they are not ticked by themselves. */
export const undecidedCount = (job: LabelPrintJob): number =>
  isInDoubt(job) ? openLabels(job).filter((label) => !said.has(label)).length : 0;

/** What has come out as far as the user has said, and nobody has confirmed yet. */
export function paperToConfirm(job: LabelPrintJob): PaperConfirmation['items'] {
  const { items, pages } = job;
  if (!pages)
    return items
      .filter((item) => isOpenItem(item) && isOut(job, item.item_id))
      .map(({ item_id, copies }) => ({ item_id, confirmed_copies: copies }));
  return pages
    .filter(({ status }) => awaitingPaper.has(status))
    .map((page) => ({ page_id: page.page_id, slots: openSlots(page).filter((slot) => isOut(job, slot)) }))
    .filter(({ slots }) => slots.length > 0);
}

/** Products, or labels on sheets. */
export const countOf = (paper: PaperConfirmation['items']): number =>
  paper.reduce((count, entry) => count + ('slots' in entry ? entry.slots.length : 1), 0);

export const missingCount = ({ items, pages }: LabelPrintJob): number =>
  pages
    ? pages.reduce((count, page) => count + openSlots(page).length, 0)
    : items.filter(({ copies, confirmed_copies }) => confirmed_copies < copies).length;
