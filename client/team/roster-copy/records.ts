import type { Id } from '../../../contract/values';
import { isRecord } from '../../core/json-record';
import type { RosterKind } from '../services';
import type { TeamBackupContext } from './reads';

/** Texts that outlast the page. `write` fails when there is no room. */
export interface TextStorage {
  read(key: string): string | null;
  write(key: string, text: string): void;
  remove(key: string): void;
}

interface TeamBackupRecord {
  version: 1;
  scope: string;
  resource: Id;
  kind: RosterKind;
  /** Milliseconds. */
  saved_at: number;
  data: unknown;
}

export const recordPrefix = 'varno-team-backup-v1:';
const longestText = 2 * 1024 * 1024;
const tooLarge = '人员备份过大，上次备份仍保留';

const keyOf = (scope: string, kind: RosterKind): string => recordPrefix + JSON.stringify([scope, kind]);

export function isOfSameScope(key: string, other: string): boolean {
  const scopeOf = (name: string): unknown => Object(parse(name.slice(recordPrefix.length)))[0];
  return scopeOf(key) === scopeOf(other);
}

function parse(text: string | null): unknown {
  try {
    return JSON.parse(text ?? 'null');
  } catch {
    return null;
  }
}

/** One record for each kind and scope, each of a bounded size. */
export class RosterRecords {
  readonly #storage: TextStorage;
  readonly #now: () => number;

  constructor(storage: TextStorage, now: () => number) {
    this.#storage = storage;
    this.#now = now;
  }

  write({ key, resource }: TeamBackupContext, kind: RosterKind, data: unknown): void {
    const record: TeamBackupRecord = { version: 1, scope: key, resource, kind, saved_at: this.#now(), data };
    const text = JSON.stringify(record);
    if (text.length > longestText) throw new Error(tooLarge);
    this.#storage.write(keyOf(key, kind), text);
  }

  /** Null for whatever was written under another scope or in another form. */
  read(context: TeamBackupContext, kind: RosterKind): Pick<TeamBackupRecord, 'saved_at' | 'data'> | null {
    const { key, resource } = context;
    const record = parse(this.#storage.read(keyOf(key, kind))) ?? (kind === 'people' ? this.#carryOver(context) : null);
    if (!isRecord(record) || record.version !== 1) return null;
    if (record.scope !== key || record.resource !== resource || record.kind !== kind) return null;
    return { saved_at: Number(record.saved_at), data: record.data };
  }

  remove(key: string, kind: RosterKind): void {
    this.#storage.remove(keyOf(key, kind));
  }

  /** People who were kept before the device's lease named the scope move to their new name. */
  #carryOver({ key, legacyKey, resource }: TeamBackupContext): unknown {
    if (!legacyKey || legacyKey === key) return null;
    const record = parse(this.#storage.read(keyOf(legacyKey, 'people')));
    if (!isRecord(record) || record.scope !== legacyKey) return null;
    if (record.resource !== resource || record.kind !== 'people') return null;
    const moved = { ...record, scope: key };
    try {
      this.#storage.write(keyOf(key, 'people'), JSON.stringify(moved));
      this.remove(legacyKey, 'people');
    } catch {
      // It can be read where it is.
    }
    return moved;
  }
}
