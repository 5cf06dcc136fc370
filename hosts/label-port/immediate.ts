import type {
  ImmediateLabelContext,
  ImmediateLabelReport,
  LabelDots,
  LabelPaper,
  LabelPrintScope,
  PrinterProfile,
} from '../../contract/label-print';
import type { Id } from '../../contract/values';
import type { PrinterConnection } from './connection';
import { PhoneRecords } from './phone-records';
import { askServer, tellServer } from './server';
import { Telling } from './telling';
import { interrupted, type Outcome, printLabels } from './transfer';

/** A label that the page has drawn. */
export type DrawnLabel = LabelDots &
  Pick<ImmediateLabelReport, 'save_request_id' | 'barcode' | 'gid' | 'printed_at'> & {
    profile_id: Id;
    paper: Pick<LabelPaper, 'width_mm' | 'height_mm'>;
  };

interface KeptLabel {
  begun_at: number;
  resource_id: Id;
  report: ImmediateLabelReport;
  problem: string;
  is_told: boolean;
}

/** Labels that come out while their product is still being saved. */
export class ImmediateLabels {
  readonly #printers: PrinterConnection;
  readonly #records = new PhoneRecords<KeptLabel>('immediate-label:');
  readonly #running = new Map<Id, Promise<Outcome>>();
  readonly #telling: Telling;
  /** By database: what the labels of its products are printed with. */
  readonly #prepared = new Map<Id, { scope: LabelPrintScope; profiles: PrinterProfile[] }>();

  constructor(printers: PrinterConnection, life: AbortSignal) {
    this.#printers = printers;
    const unheard = (): Id[] =>
      this.#records.ids().filter((id) => !this.#running.has(id) && this.#records.find(id)?.is_told === false);
    this.#telling = new Telling({ ids: unheard, tell: (id) => this.#tell(id) }, life);
  }

  async prepare(resource_id: Id, barcode: string): Promise<ImmediateLabelContext> {
    const question = { resource_id, operation: 'immediate_context', parameters: { barcode } } as const;
    const context = await askServer<ImmediateLabelContext>(question);
    this.#prepared.set(resource_id, { scope: context.scope, profiles: context.profiles });
    return context;
  }

  /** What the app knows already, for a page that can't wait for the server. */
  snapshot(resource_id: Id): { scope: LabelPrintScope; profiles: PrinterProfile[] } {
    const known = this.#prepared.get(resource_id);
    if (!known) throw new Error('手机还没有打印资料');
    return known;
  }

  /** One label for one save: whoever asks again hears what became of the first. */
  async print(resource_id: Id, label: DrawnLabel): Promise<Outcome> {
    const id = label.save_request_id;
    const running = this.#running.get(id);
    if (running) return running;
    const earlier = this.#records.find(id);
    if (earlier) return { status: earlier.report.status, problem: earlier.problem };

    const profile = this.#prepared.get(resource_id)?.profiles.find((one) => one.id === label.profile_id);
    if (!profile) throw new Error('打印机的设置有变化，请重新打开商品。');
    this.#keep(resource_id, label);
    // The profile may have been saved for another template.
    const paper: LabelPaper = { ...profile.paper, ...label.paper, orientation: 'portrait' };
    const run = printLabels(this.#printers, { ...profile, paper }, [{ ...dotsOf(label), item_id: id, copies: 1 }], id);
    this.#running.set(id, run);
    const outcome = await run;
    this.#running.delete(id);
    this.#change(id, { status: outcome.status }, outcome.problem);
    return outcome;
  }

  /** What has become of the save. Once it is stored, it stays so. */
  mark(id: Id, change: Pick<ImmediateLabelReport, 'save_state' | 'saved_version'>): void {
    const earlier = this.#records.find(id);
    if (earlier && earlier.report.save_state !== 'confirmed') this.#change(id, change, earlier.problem);
  }

  /** Before the first byte is sent: a phone that can't remember a label doesn't print it. */
  #keep(resource_id: Id, { save_request_id, barcode, gid, printed_at }: DrawnLabel): void {
    const { status, problem } = interrupted;
    this.#records.write(save_request_id, {
      ...{ begun_at: Date.now(), resource_id, problem, is_told: false },
      report: { save_request_id, barcode, gid, printed_at, status, save_state: 'saving', saved_version: null },
    });
  }

  #change(id: Id, change: Partial<ImmediateLabelReport>, problem: string): void {
    const earlier = this.#records.find(id);
    if (!earlier) return;
    this.#records.note(id, { report: { ...earlier.report, ...change }, problem, is_told: false });
    if (!this.#running.has(id)) void this.#telling.about(id);
  }

  async #tell(id: Id): Promise<void> {
    const kept = this.#records.find(id);
    if (!kept || kept.is_told) return;
    const { resource_id, report } = kept;
    await tellServer({ resource_id, operation: 'immediate_report', parameters: report });
    const isLatest = JSON.stringify(this.#records.find(id)?.report) === JSON.stringify(report);
    if (isLatest) this.#records.note(id, { is_told: true });
  }
}

const dotsOf = ({ width, height, white_bits_base64 }: LabelDots): LabelDots => ({ width, height, white_bits_base64 });
