/*
 * Prints jobs from the server on the phone's printers and reports back what came out. A print
 * first writes a record with a new take id, then takes the labels, marks the record as
 * interrupted, sends the labels and notes the outcome. That order lets a closed page or a lost
 * answer leave a record that says what is true. The stored records are shared by printing, status,
 * confirming and telling; the map of running prints lasts as long as the page.
 */
import { randomHex } from '../../client/core/bytes';
import { errorMessage } from '../../client/core/requests/error';
import type { ItemConfirmation, LabelPrintJob, PhonePaper, PhoneTake } from '../../contract/label-print';
import type { Id } from '../../contract/values';
import type { PrinterConnection } from './connection';
import { isAllOut, type KeptJob, shownJob, withConfirmation } from './kept-job';
import { PhoneRecords } from './phone-records';
import { askAgainIfLost, askServer, isLineFailure, tellServer } from './server';
import { Telling } from './telling';
import { interrupted, notPrinted, printLabels, readyPrinter } from './transfer';

export interface OfJob {
  resource_id: Id;
  job_id: Id;
}

/** Whoever stands at the shelf goes on to the next label, line or not. */
const confirmationLimitMs = 4000;

const readJob = ({ resource_id, job_id }: OfJob): Promise<LabelPrintJob> =>
  askServer({ resource_id, operation: 'get', parameters: { job_id } });

/** The jobs that the phone fetches from the server and takes to its printers. */
export class PhoneJobs {
  readonly #printers: PrinterConnection;
  readonly #records = new PhoneRecords<KeptJob>('label-job:');
  readonly #running = new Map<Id, Promise<LabelPrintJob>>();
  readonly #telling: Telling;

  constructor(printers: PrinterConnection, life: AbortSignal) {
    this.#printers = printers;
    // A function and not a list, because which jobs have something left to tell changes with each
    // print and each answer.
    const unheard = (): Id[] => this.#records.ids().filter((id) => this.#isUnheard(id));
    this.#telling = new Telling({ ids: unheard, tell: (id) => this.#tell(id) }, life);
  }

  /** Once, however often it is asked for. */
  async print(of: OfJob): Promise<LabelPrintJob> {
    const job = await this.#once(of, () => this.#whenPrinterIsThere(of));
    await this.#telling.about(of.job_id);
    // Read again after the telling, which may have changed what is still pending. Without a
    // record, as for a job that had no labels for this phone, the job from the run is returned.
    return this.#known(of.job_id) ?? job;
  }

  /** The same for a label from the editor, which has seen that the printer is there and waits for every moment. */
  async printFromEditor(of: OfJob): Promise<Pick<LabelPrintJob, 'status' | 'problem'>> {
    const { status, problem } = await this.#once(of, () => this.#takeAndPrint(of));
    // Not awaited, so a slow line doesn't hold up the editor's answer. The outcome is already in
    // the record.
    void this.#telling.about(of.job_id);
    return { status, problem };
  }

  /** As the server knows it; or as the phone does, which may know more. */
  async status(of: OfJob): Promise<LabelPrintJob> {
    await this.#tellWhatWaits(of.job_id);
    const known = this.#known(of.job_id);
    // Still unheard after the attempt: the server's copy lags behind the paper, so the phone's own
    // is shown.
    if (known && this.#isUnheard(of.job_id)) return known;
    try {
      return await readJob(of);
    } catch (error) {
      if (known && isLineFailure(error)) return known;
      throw error;
    }
  }

  async confirm({ resource_id, job_id, ...confirmation }: OfJob & ItemConfirmation) {
    await this.#tellWhatWaits(job_id);
    const question = { resource_id, operation: 'confirm', parameters: { job_id, ...confirmation } } as const;
    try {
      // The server confirms nothing that it doesn't know to be printed.
      if (!this.#isUnheard(job_id)) {
        const job = await askServer<LabelPrintJob>({ ...question, limitMs: confirmationLimitMs });
        return { confirmation_sync_pending: false, all_confirmed: isAllOut(job) };
      }
    } catch (error) {
      // A lost line is no obstacle if the phone has the job, for then the confirmation is kept
      // below. A refusal, or a job that the phone doesn't know, goes to the caller.
      if (!isLineFailure(error) || !this.#known(job_id)) throw error;
    }
    return this.#keepConfirmation(job_id, confirmation);
  }

  #once({ job_id }: OfJob, print: () => Promise<LabelPrintJob>): Promise<LabelPrintJob> {
    const running = this.#running.get(job_id);
    if (running) return running;
    // Nothing is awaited between the look into the map and the entry, so a second caller joins
    // this run and its own print function isn't used. A failed run leaves the map too, and can be
    // tried again.
    const run = this.#unlessPrinted(job_id, print).finally(() => this.#running.delete(job_id));
    this.#running.set(job_id, run);
    return run;
  }

  async #unlessPrinted(id: Id, print: () => Promise<LabelPrintJob>): Promise<LabelPrintJob> {
    // A record with a job answers for good, even if its outcome is a failure. One without a job is
    // told to the server under its old take id before a new take replaces it; if that can't be
    // told, nothing is printed.
    const earlier = this.#records.find(id);
    const known = earlier && shownJob(earlier, false);
    if (known) return known;
    // An answer was lost: the server may think that the labels are here.
    if (earlier) await this.#tell(id);
    return print();
  }

  /** While the printer is away or has no paper the labels stay with the server, and can be sent later. */
  async #whenPrinterIsThere(of: OfJob): Promise<LabelPrintJob> {
    const job = await readJob(of);
    if (job.status !== 'RENDERED') return job;
    // Throws before anything is taken, so the job stays RENDERED at the server.
    await readyPrinter(this.#printers, job.profile.bluetooth_address);
    return this.#takeAndPrint(of);
  }

  async #takeAndPrint(of: OfJob): Promise<LabelPrintJob> {
    const { job_id } = of;
    const { job, labels } = await this.#take(of);
    if (labels.length === 0) {
      this.#records.remove(job_id);
      return job;
    }
    const outcome = this.#keepTaken(job_id, job) ?? (await printLabels(this.#printers, job.profile, labels, job_id));
    // Noted and not written, since paper may be out already and a full phone must still remember
    // it until it is closed. This also fills in the job if the record couldn't be written before.
    this.#records.note(job_id, { job, outcome });
    return this.#known(job_id, false) ?? job;
  }

  async #take({ resource_id, job_id }: OfJob): Promise<PhonePaper> {
    const take_id = randomHex();
    const outcome = notPrinted('手机没有收到价签');
    // Written before the server is asked: if the phone is full this throws, and the server has
    // handed over nothing.
    this.#records.write(job_id, {
      ...{ begun_at: Date.now(), resource_id, take_id, job: null },
      ...{ outcome, is_outcome_told: false, confirmations: [] },
    });
    try {
      return await askAgainIfLost<PhonePaper>({
        ...{
          resource_id,
          operation: 'phone_take',
          parameters: { job_id, take_id } satisfies PhoneTake & { job_id: Id },
        },
      });
    } catch (error) {
      // After a lost line the server may have given the labels to this take id, so the record
      // stays. After a refusal there is nothing to remember.
      if (!isLineFailure(error)) this.#records.remove(job_id);
      throw error;
    }
  }

  /** Before the first byte is sent. What a phone can't remember it doesn't print: it might print it twice. */
  #keepTaken(id: Id, job: LabelPrintJob) {
    const kept = this.#records.find(id);
    try {
      if (kept) this.#records.write(id, { ...kept, job, outcome: interrupted });
      return null;
    } catch (error) {
      return notPrinted(errorMessage(error));
    }
  }

  #known(id: Id, isPrinting = this.#running.has(id)): LabelPrintJob | null {
    const kept = this.#records.find(id);
    return kept && shownJob(kept, isPrinting);
  }

  #isUnheard(id: Id): boolean {
    const kept = this.#records.find(id);
    // While a job is printing its stored outcome is provisional and must not be told.
    return kept !== null && !this.#running.has(id) && (!kept.is_outcome_told || kept.confirmations.length > 0);
  }

  async #tellWhatWaits(id: Id): Promise<void> {
    if (this.#isUnheard(id)) await this.#telling.about(id);
  }

  async #tell(id: Id): Promise<void> {
    const kept = this.#records.find(id);
    if (!kept) return;
    const { resource_id, take_id, outcome } = kept;
    if (!kept.is_outcome_told) {
      const parameters = { job_id: id, take_id, ...outcome };
      await tellServer({ resource_id, operation: 'phone_result', parameters });
      this.#records.note(id, { is_outcome_told: true });
    }
    for (const confirmation of kept.confirmations) {
      await tellServer({ resource_id, operation: 'confirm', parameters: { job_id: id, ...confirmation } });
      // Read again, as a confirmation may have come in during the wait. With 1 and 2 stored and 3
      // added while 1 is told, 2 and 3 remain; this loop still goes on to 2, and 3 waits for the
      // next telling.
      const waiting = this.#records.find(id)?.confirmations ?? [];
      const confirmations = waiting.filter(({ confirmation_id }) => confirmation_id !== confirmation.confirmation_id);
      this.#records.note(id, { confirmations });
    }
  }

  #keepConfirmation(id: Id, confirmation: ItemConfirmation) {
    const kept = this.#records.find(id);
    if (!kept?.job) throw new Error('手机上没有这次打印的记录，请联网后再确认。');
    const next = withConfirmation({ ...kept, job: kept.job }, confirmation);
    this.#records.write(id, next);
    return { confirmation_sync_pending: true, all_confirmed: next.job !== null && isAllOut(next.job) };
  }
}
