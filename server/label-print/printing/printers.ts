import type { LabelPaper } from '../../../contract/label-print';
import type { Shop } from '../../shop';
import { demonstrationQueue, printAsPictures } from './demonstration-printer';
import { type PrintedPicture, paperAsPdf } from './paper-pdf';
import { printPdf, systemNotice, systemQueues } from './print-system';

export interface PrintQueue {
  name: string;
  /** It takes jobs and prints them now. */
  available: boolean;
}

interface PaperToPrint {
  queue: string;
  /** What the computer's list of print jobs shows. */
  title: string;
  paper: LabelPaper;
  /** In the order in which they come out. */
  pictures: readonly PrintedPicture[];
}

export interface PrintOutcome {
  status: 'SUBMITTED_TO_OS' | 'FAILED_BEFORE_SUBMIT' | 'DELIVERY_UNCERTAIN';
  /** What is known to be wrong, for the user; empty when all is well. */
  message: string;
  /** The print system's own name for it, to ask `printNotice` about. */
  systemJob?: string;
}

type Place = Pick<Shop, 'dataDir' | 'settings'>;

/** The printers of the computer that this server runs on, and the demonstration's own. */
export async function printQueues({ settings }: Place, look = systemQueues): Promise<PrintQueue[]> {
  const demonstration = settings.demoShop ? [{ name: demonstrationQueue, available: true }] : [];
  return [...demonstration, ...(await look())];
}

/** Never fails: what went wrong is part of the answer. */
export async function printOnPaper(
  shop: Place,
  { queue, title, paper, pictures }: PaperToPrint,
): Promise<PrintOutcome> {
  if (queue === demonstrationQueue) return printAsPictures(shop.dataDir, pictures);
  return printPdf(queue, title, paper, paperAsPdf(paper, pictures));
}

/** Why paper that was handed to the print system hasn't come out yet; empty when nothing is known to be wrong. */
export const printNotice = async (systemJob: string, isJustSent = false): Promise<string> =>
  systemJob ? systemNotice(systemJob, isJustSent) : '';
