import { errorMessage } from '../../client/core/requests/error';
import type { PhonePaper, PhoneResult, PrinterProfile } from '../../contract/label-print';
import type { Id } from '../../contract/values';
import { labelBytes } from '../label-printers/label-bytes';
import type { LabelPrinter, PrinterCondition } from '../label-printers/label-printer';
import type { PrinterConnection } from './connection';
import { within } from './waiting';

export type Outcome = Omit<PhoneResult, 'take_id'>;
type OrderedDots = PhonePaper['labels'][number];

/** At the slowest that is still printing. */
const longestTransferMs = ({ length }: Uint8Array): number => 4000 + length / 10;
/** Longer than a phone looks for a printer that is away. */
const longestConditionMs = 1500;
const obstacles: { readonly [condition in PrinterCondition]: string } = {
  ready: '',
  printing: '',
  no_paper: '打印机缺纸',
  cover_open: '打印机的盖子没有盖好',
};

export const notPrinted = (reason: string): Outcome => ({
  status: 'FAILED_BEFORE_SUBMIT',
  problem: `${reason}，没有打印。`,
});

const uncertain = (reason: string): Outcome => ({
  status: 'DELIVERY_UNCERTAIN',
  problem: `${reason}，可能没有全部打印。请核对纸张，缺少的可以补打。`,
});

/** As long as nothing else is known. */
export const interrupted: Outcome = uncertain('打印时手机中断');

/** Why nothing would come out; undefined for a printer that doesn't know the question. */
async function obstacleOf(printer: LabelPrinter): Promise<string | undefined> {
  const condition = await within(printer.state(), longestConditionMs);
  return condition && obstacles[condition];
}

const turns = new WeakMap<PrinterConnection, Promise<unknown>>();

/** One label after the other: a single one may come out among those of a long job. */
function inTurn(printers: PrinterConnection, send: () => Promise<boolean>): Promise<boolean> {
  const turn = (turns.get(printers) ?? Promise.resolve()).then(send, send);
  turns.set(printers, turn);
  return turn;
}

/** False when the printer never said that it has it. */
async function transfer(printer: LabelPrinter, bytes: Uint8Array, source: Id): Promise<boolean> {
  const isTaken = printer.send(bytes, source).then(() => true);
  return (await within(isTaken, longestTransferMs(bytes))) ?? false;
}

function bytesOf({ protocol, paper }: PrinterProfile, labels: readonly OrderedDots[]): Uint8Array[] {
  if (protocol !== 'TSPL' && protocol !== 'CPCL') throw new Error('打印机的设置还不完整');
  return labels.map(({ copies, ...dots }) => labelBytes(protocol, dots, paper, copies));
}

/** Fails when nothing would come out of it now. */
export async function readyPrinter(printers: PrinterConnection, address: string): Promise<void> {
  const obstacle = await obstacleOf(await printers.reach(address));
  if (obstacle) throw new Error(notPrinted(obstacle).problem);
}

/** Everything is sent once. What a printer has taken may lie in front of it, whatever it answers. */
export async function printLabels(
  printers: PrinterConnection,
  profile: PrinterProfile,
  labels: readonly OrderedDots[],
  source: Id,
): Promise<Outcome> {
  let sent = 0;
  const end = (reason: string): Outcome => {
    const unsent_items = labels.slice(sent).map(({ item_id }) => item_id);
    return sent === 0 ? notPrinted(reason) : { ...uncertain(reason), ...(unsent_items.length > 0 && { unsent_items }) };
  };
  try {
    const transfers = bytesOf(profile, labels);
    const printer = await printers.reach(profile.bluetooth_address);
    let obstacle: string | undefined = '';
    for (const bytes of transfers) {
      // One that didn't answer the first time isn't asked for each label.
      if (obstacle !== undefined) obstacle = await obstacleOf(printer);
      if (obstacle) return end(obstacle);
      sent += 1;
      const isTaken = await inTurn(printers, () => transfer(printer, bytes, source));
      if (!isTaken) return end('打印机没有回应');
    }
    // The last of a roll may have come out, or not.
    const notice = obstacle !== undefined && (await obstacleOf(printer).catch(() => ''));
    return { status: 'SUBMITTED_TO_OS', problem: notice ? `${notice}，请核对纸张。` : '' };
  } catch (error) {
    return end(errorMessage(error).replace(/。$/, ''));
  }
}
