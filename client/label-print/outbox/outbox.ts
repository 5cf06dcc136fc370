import type { Id } from '../../../contract/values';
import type { CurrencyTest } from '../../core/current';
import { errorMessage } from '../../core/requests/error';
import { isBarcode } from '../../core/values/barcode';
import type { SaveQueueContext } from '../../saving/services';
import type { StagedPrint, StagedPrintOutbox, StagedPrintRow } from '../services';

/**
 * One row for each save whose label is still due. A row is claimed before its label goes to the printer: whatever breaks
 * from then on, it isn't printed again by itself, and a person looks at the paper.
 */

const texts = {
  invalid: '价签资料不完整，没有登记打印',
  conflicting: '这次保存已经登记过另一件商品的价签，请到打印里核对',
  notAllowed: '连接、账号或页面已变化，没有打印',
  uncertain: '打印结果尚未确认',
  otherAccount: '账号或商品数据库已切换，请切换回来后再处理',
  notClearable: '这条记录已经变化，请重新打开列表',
  printing: '价签正在打印中，请等打印完成',
};

type Row = StagedPrintRow;
type Update = (stored: Row | null) => Row | null;

/** Keeps the rows of everybody who works on this phone. */
export interface RowStore {
  list(): Promise<Row[]>;
  /** Reads and writes one row in one go. What `update` throws comes back, and nothing is written then. */
  transaction(key: string, update: Update): Promise<Row | null>;
}

export interface OutboxOptions {
  store: RowStore;
  context(): Pick<SaveQueueContext, 'identity' | 'online'> | null | undefined;
  /** Settles once the label is out. */
  print(row: Row, isCurrent: CurrencyTest): Promise<unknown>;
  /** Holds back what nobody waits for until the phone can print, or the label isn't wanted any more. */
  whenReady?(isWanted: CurrencyTest): Promise<void>;
  onChange?(): unknown;
  onError?(error: unknown): void;
}

export interface Outbox extends Omit<StagedPrintOutbox, 'refresh' | 'resume'> {
  /** What the present user still has to see. */
  list(): Promise<Row[]>;
  /** Somebody has looked at the paper. */
  acknowledge(row: Row): Promise<Row>;
  /** This very page prints it. */
  isSending(row: Row): boolean;
  /** Drops what was done before that time. */
  forget(before: Date): Promise<void>;
}

const keyOf = ({ identity, id }: { identity: string; id: Id }): string => JSON.stringify([identity, id]);
const now = (): string => new Date().toISOString();
const always = (): boolean => true;

function isValid({ id, identity, barcode, gid, target }: StagedPrint): boolean {
  const isLabel = isBarcode(barcode) && Number.isSafeInteger(gid) && gid > 0;
  return Boolean(id && identity) && isLabel && (target === 'bluetooth' || target === 'computer');
}

export function createOutbox(options: OutboxOptions): Outbox {
  const { store, context, print, whenReady } = options;
  const printing = new Set<string>();
  let pending = 0;
  let lastAttempt: Promise<unknown> = Promise.resolve();

  const tellChange = (): void => {
    // Whoever draws the rows can't stop them.
    void Promise.resolve()
      .then(() => options.onChange?.())
      .catch(() => {});
  };

  async function whilePending<Result>(work: () => Promise<Result>): Promise<Result> {
    pending += 1;
    try {
      return await work();
    } finally {
      pending -= 1;
    }
  }

  const isOfPresentUser = ({ identity }: StagedPrint): boolean => context()?.identity === identity;

  const register: Outbox['register'] = (entry) =>
    whilePending(async () => {
      if (entry.target === 'none') return null;
      if (!isValid(entry)) throw new Error(texts.invalid);
      if (entry.target === 'computer') return null;
      const row = await store.transaction(keyOf(entry), (stored) => {
        if (!stored) return { ...structuredClone(entry), state: 'waiting', updated_at: now() };
        const isSame = stored.barcode === entry.barcode && stored.gid === entry.gid && stored.target === entry.target;
        if (!isSame) throw new Error(texts.conflicting);
        return stored;
      });
      tellChange();
      return row;
    });

  /** Null when another page was quicker, or the label may not be printed now. */
  async function claim(row: Row, isAllowed: CurrencyTest): Promise<{ stored: Row | null; isMine: boolean }> {
    let isMine = false;
    const stored = await store.transaction(keyOf(row), (present) => {
      isMine = present?.state === 'waiting' && isAllowed();
      return present && isMine ? { ...present, state: 'sending', updated_at: now() } : present;
    });
    return { stored, isMine };
  }

  async function failureOf(row: Row, isAllowed: CurrencyTest): Promise<string> {
    try {
      if (!isAllowed()) throw new Error(texts.notAllowed);
      await print(structuredClone(row), isAllowed);
      return '';
    } catch (error) {
      return errorMessage(error) || texts.uncertain;
    }
  }

  const settle = (row: Row, error: string): Promise<Row | null> =>
    store.transaction(keyOf(row), (present) => {
      if (present?.state !== 'sending') return present;
      return { ...present, state: error ? 'attention' : 'done', error, updated_at: now() };
    });

  async function attempt(row: Row, isCurrent: CurrencyTest): Promise<Row> {
    const isAllowed = (): boolean => isOfPresentUser(row) && context()?.online === true && isCurrent();
    if (!isAllowed()) return row;
    const { stored, isMine } = await claim(row, isAllowed);
    if (!stored || !isMine) return stored ?? row;
    const key = keyOf(row);
    printing.add(key);
    tellChange();
    try {
      return (await settle(stored, await failureOf(stored, isAllowed))) ?? stored;
    } finally {
      printing.delete(key);
      tellChange();
    }
  }

  /** One label after another, in the order in which they were asked for. */
  function queue(work: () => Promise<Row>): Promise<Row> {
    const mine = whilePending(() => lastAttempt.then(work));
    lastAttempt = mine.catch(() => {});
    return mine;
  }

  return {
    register,

    async complete(entry, isCurrent = always) {
      const row = await register(entry);
      return row?.state === 'waiting' ? queue(() => attempt(row, isCurrent)) : row;
    },

    async enqueue(entry, isCurrent = always) {
      const row = await register(entry);
      if (row?.state !== 'waiting') return row;
      queue(async () => {
        await whenReady?.(() => isOfPresentUser(row) && isCurrent());
        return attempt(row, isCurrent);
      }).catch((error: unknown) => {
        if (isOfPresentUser(row)) options.onError?.(error);
      });
      return row;
    },

    async list() {
      if (!context()?.identity) return [];
      const rows = await store.list();
      return rows.filter((row) => isOfPresentUser(row) && row.state !== 'done' && row.target !== 'computer');
    },

    async acknowledge(row) {
      const requirePresentUser = (): void => {
        if (!isOfPresentUser(row)) throw new Error(texts.otherAccount);
      };
      requirePresentUser();
      const cleared = await store.transaction(keyOf(row), (present) => {
        requirePresentUser();
        if (present?.state !== 'attention' && present?.state !== 'sending') throw new Error(texts.notClearable);
        if (printing.has(keyOf(row))) throw new Error(texts.printing);
        return { ...present, state: 'done', manually_checked: true, updated_at: now() };
      });
      tellChange();
      return cleared ?? row;
    },

    async forget(before) {
      const isOld = (row: Row | null): boolean => row?.state === 'done' && new Date(row.updated_at) < before;
      for (const row of (await store.list()).filter(isOld)) {
        await store.transaction(keyOf(row), (present) => (isOld(present) ? null : present));
      }
    },

    isSending: (row) => printing.has(keyOf(row)),
    hasPendingOutput: () => pending > 0,
  };
}
