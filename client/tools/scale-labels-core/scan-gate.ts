import { randomUuid } from '../../core/values/random-uuid';

/** One copy of a label that is to be saved. Sent again with the same id it is still the same copy. */
export interface WaitingLabel {
  readonly barcode: string;
  readonly requestId: string;
}

/** What must outlive the page. */
export interface ScanSnapshot {
  readonly version: 2;
  readonly queue: readonly WaitingLabel[];
  /** By code: how many copies of it this batch has taken. */
  readonly seen: Readonly<Record<string, number>>;
  readonly count: number;
}

type ScanGateMode = 'ready' | 'saving' | 'paused' | 'undoing' | 'closed';

export interface ScanGateParts<Reply> {
  /** Settles with the server's reply. */
  save(label: WaitingLabel): Promise<Reply>;
  /** Keeps a snapshot; may throw, and then nothing has changed. */
  persist?(snapshot: ScanSnapshot): void;
  changed?(gate: ScanGate<Reply>): void;
  newId?(): string;
}

const mostWaiting = 200;
/** More of one label than any tray holds: misread. */
const mostCopies = 32;
const tooManyWaiting = '待保存标签较多，请停稳镜头，等保存完成';
const unsureSave = '保存结果尚未确认，请重试';
const restoredLabels = '上次还有标签没有保存';

const isLabelCount = (code: string, copies: number): boolean =>
  /^\d{8,32}$/.test(code) && Number.isInteger(copies) && copies >= 1 && copies <= mostCopies;

/**
 * Takes each copy of a batch once and saves them one after another. Everything is kept before it counts, so that neither
 * a lost answer nor a closed page loses or doubles a label.
 */
export class ScanGate<Reply = unknown> {
  readonly save: (label: WaitingLabel) => Promise<Reply>;
  readonly persist: (snapshot: ScanSnapshot) => void;
  readonly changed: (gate: ScanGate<Reply>) => void;
  readonly newId: () => string;

  queue: readonly WaitingLabel[];
  seen: Readonly<Record<string, number>>;
  /** How many labels have been saved. */
  count: number;
  mode: ScanGateMode;
  /** Of the label that was saved last. */
  result: Reply | undefined;
  /** For the user; empty when all is well. */
  error: string;
  working = false;

  constructor(parts: ScanGateParts<Reply>, restored?: Omit<ScanSnapshot, 'version'> | null) {
    this.save = parts.save;
    this.persist = parts.persist ?? (() => {});
    this.changed = parts.changed ?? (() => {});
    this.newId = parts.newId ?? randomUuid;
    this.queue = restored?.queue ?? [];
    this.seen = restored?.seen ?? {};
    this.count = restored?.count ?? 0;
    this.mode = this.pending ? 'paused' : 'ready';
    this.error = this.pending ? restoredLabels : '';
  }

  get pending(): WaitingLabel | undefined {
    return this.queue[0];
  }

  snapshot(queue = this.queue, seen = this.seen, count = this.count): ScanSnapshot {
    return { version: 2, queue, seen, count };
  }

  /** Takes the copies that are new in this batch; true when there were any. */
  accept(counts: Readonly<Record<string, number>>): boolean {
    if (!this.isOpen()) return false;
    const seen = { ...this.seen };
    const added: WaitingLabel[] = [];
    for (const [barcode, copies] of Object.entries(counts)) {
      if (!isLabelCount(barcode, copies)) continue;
      const known = seen[barcode] ?? 0;
      for (let copy = known; copy < copies; copy += 1) added.push({ barcode, requestId: this.newId() });
      seen[barcode] = Math.max(known, copies);
    }
    if (added.length === 0) return false;
    if (this.queue.length + added.length > mostWaiting) {
      this.error = tooManyWaiting;
      this.changed(this);
      return false;
    }
    const queue = [...this.queue, ...added];
    this.persist(this.snapshot(queue, seen));
    Object.assign(this, { queue, seen, error: '' });
    this.changed(this);
    void this.submit();
    return true;
  }

  /** Saves until nothing waits; false when something still does. */
  async submit(): Promise<boolean> {
    if (this.working || !this.isOpen()) return false;
    this.working = true;
    try {
      while (this.pending && this.isOpen()) await this.saveFirst(this.pending);
      if (this.isClosed()) return false;
      this.become('ready');
      return true;
    } catch (error) {
      if (this.isClosed()) return false;
      this.error = (error instanceof Error && error.message) || unsureSave;
      this.become('paused');
      return false;
    } finally {
      this.working = false;
    }
  }

  private async saveFirst(label: WaitingLabel): Promise<void> {
    this.become('saving');
    const result = await this.save(label);
    // It stays among the waiting: the next scan sends it again, which the server knows.
    if (this.isClosed()) return;
    const [, ...queue] = this.queue;
    const count = this.count + 1;
    this.persist(this.snapshot(queue, this.seen, count));
    Object.assign(this, { queue, count, result, error: '' });
    this.changed(this);
  }

  async retry(): Promise<boolean> {
    if (this.mode !== 'paused' || !this.pending) return false;
    this.mode = 'ready';
    this.error = '';
    return this.submit();
  }

  /** From now on codes that were seen before are new copies. */
  startNextBatch(): boolean {
    if (!this.isIdle()) return false;
    this.persist(this.snapshot([], {}));
    Object.assign(this, { seen: {}, error: '' });
    this.changed(this);
    return true;
  }

  /** Nothing is taken while the action runs; false when it may not run now. */
  async undoLast(action: () => Promise<unknown>): Promise<boolean> {
    if (!this.isIdle()) return false;
    this.become('undoing');
    try {
      await action();
      return true;
    } finally {
      if (this.isClosed()) this.changed(this);
      else this.become('ready');
    }
  }

  /** For good. */
  close(): void {
    this.become('closed');
  }

  private become(mode: ScanGateMode): void {
    this.mode = mode;
    this.changed(this);
  }

  private isOpen(): boolean {
    return this.mode === 'ready' || this.mode === 'saving';
  }

  private isClosed(): boolean {
    return this.mode === 'closed';
  }

  private isIdle(): boolean {
    return this.mode === 'ready' && !this.pending;
  }
}
