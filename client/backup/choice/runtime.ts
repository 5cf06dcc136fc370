/*
 * Decides whether the page works with the live database or with its local backup. A failed read
 * leads to one question per scope; the answer leads to the backup, to a retry or to nothing, and
 * the returned promise says whether the page can go on. Each piece of work keeps the scope and
 * generation it began with and checks them after waiting, since a change of scope, a recovery or a
 * refusal resets the shared state and closes the dialog. Public methods look at the scope first,
 * so a change that nobody reported is noticed too.
 */
import type { DatabaseBackupSnapshot } from '../../../contract/backup';
import type { CurrencyTest } from '../../core/current';
import type {
  BackupChoiceDialog,
  BackupChoiceDialogOptions,
  DatabaseBackupChoiceOptions,
  DatabaseBackupChoiceRuntime,
  DatabaseBackupScope,
} from '../services';
import { presentDialog } from './dialog';
import { backupChoiceKey, isAuthorizationFailure, isOfferableFailure, sameBackupSnapshot, validBackup } from './rules';

/** A piece of work with the scope that it was begun for. */
interface Work {
  scope: DatabaseBackupScope;
  key: string;
  isCurrent: CurrencyTest;
}

const changedBackup = '本机备份刚刚更新，请再试一次。';

class DatabaseBackupChoice implements DatabaseBackupChoiceRuntime {
  readonly #options: DatabaseBackupChoiceOptions;
  /**
   * Empty while there is no account or no database, and then no work can begin.
   */
  #key = '';
  /** Work begun under an earlier number is out of date. */
  #generation = 0;
  /**
   * Stays set after the user has closed the question, so further failures don't ask again until
   * the next reset.
   */
  #offered = false;
  /**
   * Not null means that the backup is in use, or is just being switched to.
   */
  #chosen: DatabaseBackupSnapshot | null = null;
  #offer: Promise<boolean> | null = null;
  #reminder: Promise<boolean> | null = null;
  #dialog: BackupChoiceDialog | null = null;
  /** The database refused this scope: its backup stays closed too. */
  #deniedKey = '';

  constructor(options: DatabaseBackupChoiceOptions) {
    this.#options = options;
  }

  scopeChanged(): void {
    const key = backupChoiceKey(this.#options.getScope());
    if (key === this.#key) return;
    // The key is stored before the reset, so that later checks compare with the new scope.
    this.#key = key;
    this.#reset();
  }

  /**
   * Resets even when the scope is the same: the next loss may be offered again, and an earlier
   * refusal is lifted.
   */
  handleHealthy(): void {
    this.scopeChanged();
    this.#reset();
  }

  isUsingBackup(): boolean {
    this.scopeChanged();
    return this.#chosen !== null;
  }

  chosenSnapshot(): DatabaseBackupSnapshot | null {
    this.scopeChanged();
    return this.#chosen;
  }

  /**
   * True when the page has the backup, or when a retry brought the database back. False when the
   * caller has to treat the read as failed.
   */
  handleFailure(failure: unknown): Promise<boolean> {
    this.scopeChanged();
    if (isAuthorizationFailure(failure)) {
      this.#reset();
      // Must come after the reset, which clears the denied key.
      this.#deniedKey = this.#key;
    }
    const work = isOfferableFailure(failure) ? this.#begin() : null;
    if (!work) return Promise.resolve(false);
    if (this.#offer) return this.#offer;
    // Without a `mayAsk` option the question is allowed; only an explicit false forbids it.
    const mayAsk = !this.#offered && !this.#chosen && this.#options.mayAsk?.() !== false;
    // No new question, but a backup chosen earlier still serves this failed read.
    if (!mayAsk) return Promise.resolve(this.isUsingBackup());
    // Set before the dialog is answered, so closing it uses up the offer as well.
    this.#offered = true;
    const offer = this.#offerBackup(work).finally(() => {
      // After a reset a newer offer may be stored here, and the old one must not clear it.
      if (this.#offer === offer) this.#offer = null;
    });
    this.#offer = offer;
    return offer;
  }

  /**
   * Takes the backup without a dialog, for a caller whose user has already asked for it. The
   * default failure has no status and so counts as one that allows a backup.
   */
  async chooseAvailableBackup(failure: unknown = {}): Promise<boolean> {
    this.scopeChanged();
    if (!isOfferableFailure(failure)) return false;
    // The user is being asked already: what he answers there holds.
    const asked = this.#offer ?? this.#reminder;
    if (asked) return asked;
    if (this.isUsingBackup()) return true;
    const work = this.#begin();
    const backup = work && (await this.#readBackup(work));
    if (!backup || !work.isCurrent()) return false;
    try {
      return await this.#take(backup, work);
    } catch {
      // Whoever asked for the backup says that there is none.
      if (work.isCurrent()) this.#chosen = null;
      return false;
    }
  }

  remind(): Promise<boolean> {
    this.scopeChanged();
    if (this.#reminder) return this.#reminder;
    const work = this.#begin();
    // The reminder is only for a backup in use, and never comes on top of another dialog or a
    // pending offer.
    if (!work || !this.#chosen || this.#dialog || this.#offer) return Promise.resolve(false);
    const reminder = this.#showBackupInUse(this.#chosen, work).finally(() => {
      if (this.#reminder === reminder) this.#reminder = null;
    });
    this.#reminder = reminder;
    return reminder;
  }

  #reset(): void {
    // Raised first, so that work waiting for an answer finds itself out of date when the dialog
    // closes.
    this.#generation += 1;
    this.#offered = false;
    this.#chosen = null;
    this.#offer = null;
    this.#reminder = null;
    this.#deniedKey = '';
    const dialog = this.#dialog;
    // Forgotten before it is closed, so nothing reached by the closing finds it still open.
    this.#dialog = null;
    dialog?.close();
  }

  /** Null where no backup may be read. */
  #begin(): Work | null {
    // A copy, so that later changes to the caller's object don't reach work already begun.
    const scope = { ...this.#options.getScope() };
    const key = this.#key;
    if (!key || scope.authorized !== true || key === this.#deniedKey) return null;
    const generation = this.#generation;
    const isCurrent = (): boolean => {
      // The scope is compared before the generation: a change raises the number, and the old work
      // then fails the test. Work begun at 3 is over once a reset makes it 4.
      this.scopeChanged();
      return this.#generation === generation;
    };
    return { scope, key, isCurrent };
  }

  /** One that can't be read is as good as none. */
  async #readBackup({ scope }: Work): Promise<DatabaseBackupSnapshot | null> {
    const backup = await this.#options.readBackup(scope).catch(() => null);
    return validBackup(backup, scope) ? backup : null;
  }

  async #present(options: BackupChoiceDialogOptions, { isCurrent }: Work): Promise<'backup' | 'retry' | 'close'> {
    // Reading the backup takes time, and a question for a scope that has gone must not open.
    if (!isCurrent()) return 'close';
    const dialog = (this.#options.present ?? presentDialog)(options);
    this.#dialog = dialog;
    const answer = await dialog.result;
    // A reset may have cleared this already and another dialog may be stored by now.
    if (this.#dialog === dialog) this.#dialog = null;
    return answer;
  }

  /**
   * Asks even without a backup, because the dialog then helps to find the fault. Whatever was
   * answered, work that is out of date ends with false, before a retry or a switch can start.
   */
  async #offerBackup(work: Work): Promise<boolean> {
    const backup = await this.#readBackup(work);
    const answer = await this.#present({ backup }, work);
    if (!work.isCurrent()) return false;
    if (answer === 'retry') return this.#retry(work);
    if (answer !== 'backup' || !backup) return false;
    try {
      return await this.#take(backup, work);
    } catch (error) {
      // The mark was possibly set before the switch failed; without this the page would count as
      // using a backup that it never opened.
      if (work.isCurrent()) this.#chosen = null;
      const message = (error instanceof Error && error.message) || '本机备份无法读取，请检查连接后重试。';
      await this.#present({ backup: null, title: '没有打开备份', message }, work);
      return false;
    }
  }

  async #retry({ scope, key, isCurrent }: Work): Promise<boolean> {
    // A retry that throws counts as one that didn't help.
    const isBack = await this.#options.retry(scope, isCurrent).catch(() => false);
    this.scopeChanged();
    // The page reports a database that answers by itself, which has made this work out of date: only the scope counts.
    if (!isBack || this.#key !== key || this.#deniedKey === key) return false;
    this.#reset();
    return true;
  }

  /** Fails when the backup is no longer the one that was offered. */
  async #take(offered: DatabaseBackupSnapshot, work: Work): Promise<boolean> {
    // Read again, because the dialog may have stood open for long. A read error isn't caught here,
    // so `#offerBackup` can show its message.
    const backup = await this.#options.readBackup(work.scope);
    if (!work.isCurrent()) return false;
    if (!validBackup(backup, work.scope) || !sameBackupSnapshot(offered, backup)) throw new Error(changedBackup);
    // Set before the switch, because `isInUse` needs it: the switch can ask at any point whether
    // its work is still wanted.
    this.#chosen = backup;
    const isInUse = (): boolean => work.isCurrent() && this.isUsingBackup();
    await this.#options.switchBackup(work.scope, backup, isInUse);
    // Asked once more, since a recovery or a change of scope may have ended the choice during the
    // switch.
    return isInUse();
  }

  async #showBackupInUse(backup: DatabaseBackupSnapshot, work: Work): Promise<boolean> {
    const answer = await this.#present({ backup, backupInUse: true }, work);
    if (!work.isCurrent()) return false;
    // The result of the retry isn't needed: success has cleared the choice, and after a failure
    // the backup is still in use, which the last line reports.
    if (answer === 'retry') await this.#retry(work);
    return this.isUsingBackup();
  }
}

export function createDatabaseBackupChoice(options: DatabaseBackupChoiceOptions): DatabaseBackupChoiceRuntime {
  return new DatabaseBackupChoice(options);
}
