import type { Id } from '../../contract/values';
import { readRecord, recordNames, removeRecord, writeRecord } from '../records';

const keptMs = 30 * 86_400_000;

/** What the phone remembers of its prints, so that none is repeated: one record for each job or save. */
export class PhoneRecords<Kept extends { begun_at: number }> {
  readonly #prefix: string;
  /** What a full phone knows until it is closed. */
  readonly #unwritten = new Map<Id, Kept>();

  constructor(prefix: string) {
    this.#prefix = prefix;
    const oldest = Date.now() - keptMs;
    for (const id of this.ids()) if ((this.find(id)?.begun_at ?? 0) < oldest) this.remove(id);
  }

  ids(): Id[] {
    return recordNames(this.#prefix).map((name) => name.slice(this.#prefix.length));
  }

  find(id: Id): Kept | null {
    return this.#unwritten.get(id) ?? readRecord<Kept | null>(this.#prefix + id, null);
  }

  /** Fails when the phone is full. */
  write(id: Id, record: Kept): void {
    writeRecord(this.#prefix + id, record);
    this.#unwritten.delete(id);
  }

  /** For what has happened already, whether there is room for it or not. */
  note(id: Id, change: Partial<Kept>): void {
    const earlier = this.find(id);
    if (!earlier) return;
    const record = { ...earlier, ...change };
    try {
      this.write(id, record);
    } catch {
      this.#unwritten.set(id, record);
    }
  }

  remove(id: Id): void {
    this.#unwritten.delete(id);
    removeRecord(this.#prefix + id);
  }
}
