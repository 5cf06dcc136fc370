import type { PrinterState } from '../../client/core/host/bridges';
import type { Id } from '../../contract/values';
import type { LabelPrinter } from '../label-printers/label-printer';
import { readRecord, removeRecord, writeRecord } from '../records';
import { wait, within } from './waiting';

const searchMs = 1200;
const connectMs = 600;
/** Some printers never answer; one that is off or away fails. */
const longestAnswerMs = 1500;

/** The one that the phone connects by itself, until the user disconnects it. */
const wantedRecord = 'label-printer';
/** Whatever it has been connected to is known by its name from then on. */
const pairedRecord = 'paired-label-printers';
/** Lives as long as the app: the line to the printer stays while the page is loaded anew. */
const heldRecord = 'stand-in:held-label-printer';

const noPrinter = '打印机未连接';

const answers = (printer: LabelPrinter): Promise<boolean> =>
  within(printer.state(), longestAnswerMs).then(
    () => true,
    () => false,
  );

/** The label printer that the phone has on the line, and how it gets there. */
export class PrinterConnection {
  readonly #printers: readonly LabelPrinter[];
  readonly #state: PrinterState;
  #held: LabelPrinter | null = null;
  #opening: { printer: LabelPrinter; done: Promise<void> } | null = null;
  /** Searching and connecting take their time; whatever is begun meanwhile ends them. */
  #step = 0;
  #isLooking = false;
  #recovery = '';
  /** Labels that wait for their printer come out, whether the page stays or not. */
  #awaited = 0;

  constructor(printers: readonly LabelPrinter[]) {
    this.#printers = printers;
    const hasBuiltin = printers.some(({ builtin }) => builtin);
    this.#state = {
      ...{ phase: 'idle', message: noPrinter, mode: 'classic', devices: this.#listed(new Set()) },
      ...{ connected_id: '', preferred_id: readRecord('preferred-printer', ''), bluetooth_address: '', driver: '' },
      ...{ builtin_supported: hasBuiltin, builtin_standby: hasBuiltin, transport_warm: false, immediate_ready: false },
    };
    const wanted = this.#wanted();
    if (wanted && sessionStorage.getItem(heldRecord) === wanted.id) this.#hold(wanted);
    // As for a label: no page has asked for it, so none ends it.
    else if (wanted) this.reach(wanted.address).catch(() => {});
  }

  status(): PrinterState {
    void this.#look();
    return this.#state;
  }

  /** Phones find both kinds in one go; who asked for one shows that one. */
  search(mode: unknown): PrinterState {
    const isCurrent = this.#begin({ phase: 'scanning', message: '正在搜索打印机…', devices: [] });
    this.#state.mode = mode === 'ble' ? 'ble' : 'classic';
    void this.#findNearby(isCurrent);
    return this.#state;
  }

  connect(idOrAddress: unknown): PrinterState {
    const printer = this.#find(idOrAddress);
    if (!printer) throw new Error('没有找到这台打印机，请重新搜索');
    if (this.#held !== printer) void this.#open(printer);
    return this.#state;
  }

  connectBuiltin(): PrinterState {
    const builtin = this.#printers.find((printer) => printer.builtin);
    if (!builtin) throw new Error('这台手机没有内置打印机');
    return this.connect(builtin.id);
  }

  /** Brings back the default printer; the page may call it off by this name. */
  recover(recovery: string, kind: unknown, address: unknown): PrinterState {
    const printer = kind === 'builtin' ? this.#printers.find(({ builtin }) => builtin) : this.#find(address);
    if (this.#held || !printer) return this.#state;
    this.#recovery = recovery;
    void this.#open(printer, 'recovering');
    return this.#state;
  }

  cancelRecovery(recovery: unknown): void {
    if (recovery === this.#recovery && this.#state.phase === 'recovering') this.stop();
  }

  /** Ends a search or a connection that isn't made yet. */
  stop(): PrinterState {
    const isUnderWay = ['scanning', 'connecting', 'recovering'].includes(this.#state.phase);
    if (this.#state.phase === 'scanning') this.#state.devices = this.#listed(new Set());
    if (isUnderWay && this.#awaited === 0) this.#rest(noPrinter);
    return this.#state;
  }

  disconnect(): PrinterState {
    removeRecord(wantedRecord);
    this.#drop();
    this.#rest(noPrinter);
    return this.#state;
  }

  discardStandby(): void {
    this.#state.builtin_standby = false;
  }

  prefer(id: unknown): PrinterState {
    this.#state.preferred_id = String(id ?? '');
    writeRecord('preferred-printer', this.#state.preferred_id);
    return this.#state;
  }

  /** The printer that a label is for, connected if need be: the labels of one evening may have several. */
  async reach(address: string): Promise<LabelPrinter> {
    const printer = this.#find(address);
    if (!printer) throw new Error('手机没有找到这批价签的打印机，请先连接打印机。');
    this.#awaited += 1;
    try {
      if (this.#held !== printer) await (this.#opening?.printer === printer ? this.#opening.done : this.#open(printer));
    } finally {
      this.#awaited -= 1;
    }
    if (this.#held !== printer) throw new Error(unreachable(printer));
    return printer;
  }

  #find(idOrAddress: unknown): LabelPrinter | undefined {
    const wanted = String(idOrAddress ?? '').toUpperCase();
    return this.#printers.find(({ id, address }) => id.toUpperCase() === wanted || address.toUpperCase() === wanted);
  }

  #wanted(): LabelPrinter | undefined {
    return this.#find(readRecord(wantedRecord, ''));
  }

  /** Tells whether nothing else has been begun since. */
  #begin(change: Partial<PrinterState>): () => boolean {
    const step = ++this.#step;
    this.#opening = null;
    Object.assign(this.#state, change);
    return () => step === this.#step;
  }

  /** Nothing is under way any more. */
  #rest(message: string): void {
    const held = this.#held;
    this.#begin(held ? { phase: 'connected', message: `已连接 ${held.name}` } : { phase: 'idle', message });
  }

  #open(printer: LabelPrinter, phase: 'connecting' | 'recovering' = 'connecting'): Promise<void> {
    this.#drop();
    const isCurrent = this.#begin({ phase, message: `正在连接 ${printer.name}…`, mode: printer.mode });
    keep(wantedRecord, printer.id);
    const done = this.#finishOpening(printer, isCurrent);
    this.#opening = { printer, done };
    return done;
  }

  async #finishOpening(printer: LabelPrinter, isCurrent: () => boolean): Promise<void> {
    await wait(connectMs);
    const isThere = await answers(printer);
    if (!isCurrent()) return;
    if (isThere) this.#hold(printer);
    else this.#begin({ phase: 'failed', message: unreachable(printer) });
  }

  #hold(printer: LabelPrinter): void {
    this.#held = printer;
    keep(pairedRecord, [...new Set([...readRecord<Id[]>(pairedRecord, []), printer.id])]);
    sessionStorage.setItem(heldRecord, printer.id);
    if (!this.#state.devices.some(({ id }) => id === printer.id))
      this.#state.devices = this.#listed(new Set([printer]));
    this.#rest('');
    const driver = printer.builtin ? 'sunmi_builtin_58' : 'bluetooth';
    Object.assign(this.#state, { connected_id: printer.id, bluetooth_address: printer.address, driver });
    Object.assign(this.#state, { mode: printer.mode, transport_warm: true, immediate_ready: true });
    if (printer.builtin) this.#state.builtin_standby = false;
  }

  #drop(): void {
    this.#held = null;
    sessionStorage.removeItem(heldRecord);
    Object.assign(this.#state, { connected_id: '', bluetooth_address: '', driver: '' });
    Object.assign(this.#state, { transport_warm: false, immediate_ready: false });
  }

  /** Phones notice by themselves when their printer is switched off, and when it is on again. */
  async #look(): Promise<void> {
    const printer = this.#held ?? this.#wanted();
    const isAtRest = ['connected', 'failed'].includes(this.#state.phase);
    if (!printer || !isAtRest || this.#isLooking) return;
    const step = this.#step;
    this.#isLooking = true;
    const isThere = await answers(printer);
    this.#isLooking = false;
    if (step !== this.#step || isThere === (this.#held !== null)) return;
    if (isThere) return this.#hold(printer);
    this.#drop();
    this.#begin({ phase: 'failed', message: `${printer.name} 已断开，请检查电源和蓝牙。` });
  }

  async #findNearby(isCurrent: () => boolean): Promise<void> {
    const [replies] = await Promise.all([Promise.all(this.#printers.map(answers)), wait(searchMs)]);
    if (!isCurrent()) return;
    if (this.#held && !replies[this.#printers.indexOf(this.#held)]) this.#drop();
    const devices = this.#listed(new Set(this.#printers.filter((_, place) => replies[place])));
    const isAnyNearby = devices.some(({ discovered }) => discovered);
    this.#state.devices = devices;
    this.#rest(isAnyNearby ? '请选择打印机' : '附近没有找到打印机，请打开打印机后重新搜索。');
  }

  /** What is nearby, and what the phone knows from before. */
  #listed(nearby: ReadonlySet<LabelPrinter>): PrinterState['devices'] {
    const paired = readRecord<Id[]>(pairedRecord, []);
    return this.#printers
      .map(({ id, name, mode, tail, bonded, builtin = false }, place) => {
        const printer = this.#printers[place];
        return {
          id,
          name,
          mode,
          tail,
          bonded: bonded || paired.includes(id),
          discovered: builtin || (printer !== undefined && nearby.has(printer)),
        };
      })
      .filter(({ bonded, discovered }) => bonded || discovered);
  }
}

function keep(name: string, value: unknown): void {
  try {
    writeRecord(name, value);
  } catch {
    // a full phone prints all the same, and has to be told the next time
  }
}

const unreachable = ({ name }: LabelPrinter): string => `连接不上 ${name}，请检查电源和蓝牙后重试。`;
