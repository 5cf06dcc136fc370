/*
 * Drives the storage report from reading to deletion. A refresh reads a report and draws it; ticks
 * in the list fill `#chosen`, and asking to delete freezes that choice in `#prepared` and opens
 * the question. Confirming sends exactly what was frozen, then reads a new report. `#isBusy` keeps
 * readings and deletions from overlapping, and a failure drops the report, so that a deletion
 * always starts from one read successfully.
 */
import type { StorageDeletion, StorageItem, StorageReport } from '../../../contract/local-storage';
import { html, setHtml } from '../../core/dom';
import { nextTurn } from '../../core/next-turn';
import { errorMessage } from '../../core/requests/error';
import { count } from '../../ui/numbers/amounts';
import { drawCategory } from './drawing';
import { formatStorageBytes } from './sizes';
import { deleteStorageItems, readStorageReport } from './source';

type Parts = Record<string, HTMLElement | undefined>;

/**
 * Names that the markup lacks give undefined, so the same code serves panels with different parts.
 */
const partsOf = (root: ParentNode): Parts =>
  Object.fromEntries(
    [...root.querySelectorAll<HTMLElement>('[data-storage]')].map((part) => [part.dataset.storage, part]),
  );

const setDisabled = (button: HTMLElement | undefined, isDisabled: boolean): void => {
  if (button instanceof HTMLButtonElement) button.disabled = isDisabled;
};

/** The report on the screen, what is chosen in it, and the question before a deletion. One thing at a time. */
export class StoragePanel {
  readonly #parts: Parts;
  readonly #question: Parts;
  #report: Partial<StorageReport> | null = null;
  /** In the order in which they were chosen. */
  readonly #chosen = new Map<string, StorageItem>();
  /**
   * Made when the question opens and cleared after the deletion, so what is sent is what the
   * question listed.
   */
  #prepared: StorageDeletion | null = null;
  #isBusy = false;

  constructor(
    panel: HTMLElement,
    private readonly confirmation: HTMLDialogElement,
  ) {
    this.#parts = partsOf(panel);
    this.#question = partsOf(confirmation);
    this.#parts.refresh?.addEventListener('click', () => void this.refreshStorageReport());
    this.#parts.delete?.addEventListener('click', () => this.#confirmStorageDeletion());
    this.#parts.list?.addEventListener('change', ({ target }) => this.#choose(target));
    this.#question.cancel?.addEventListener('click', () => confirmation.close());
    this.#question.confirm?.addEventListener('click', () => void this.#deleteSelectedStorage());
    this.keepOpenWhileBusy(confirmation);
  }

  /**
   * Other dialogs can be handed in too. A `cancel` event is no keyboard event and counts as
   * Escape; other keys pass, and nothing is held back while the panel is idle.
   */
  keepOpenWhileBusy(dialog: HTMLDialogElement): void {
    const keep = (event: Event): void => {
      const isEscape = !(event instanceof KeyboardEvent) || event.key === 'Escape';
      if (this.#isBusy && isEscape) event.preventDefault();
    };
    dialog.addEventListener('cancel', keep);
    // Browsers ask only once before they close a dialog; the second Escape in a row must not get that far.
    dialog.addEventListener('keydown', keep);
  }

  /**
   * Does nothing while another reading or a deletion runs. It handles its own failures, so callers
   * can await it without catching.
   */
  async refreshStorageReport(): Promise<void> {
    if (this.#isBusy) return;
    const { refresh } = this.#parts;
    this.#isBusy = true;
    this.#updateSelection();
    setDisabled(refresh, true);
    this.#tell('正在统计占用…');
    this.#showLoading(true);
    try {
      this.#renderStorageReport(await readStorageReport());
    } catch (error) {
      // Without this the old list would stay and could still be chosen from after a failed
      // reading.
      this.#forget();
      this.#parts.summary?.replaceChildren('没有取得占用明细');
      this.#tell(errorMessage(error));
    } finally {
      this.#showLoading(false);
      this.#isBusy = false;
      setDisabled(refresh, false);
      this.#updateSelection();
    }
  }

  #tell(text: string): void {
    this.#parts.status?.replaceChildren(text);
  }

  /** Only the phone's panel has something to show in the report's place. */
  #showLoading(isLoading: boolean): void {
    const { loading, footer } = this.#parts;
    if (!loading) return;
    loading.hidden = !isLoading;
    for (const part of [loading.parentElement?.querySelector<HTMLElement>('.storage-body'), footer])
      if (part) part.hidden = isLoading;
  }

  /** What was read and chosen counts no more: a new report has to be read first. */
  #forget(): void {
    this.#report = null;
    this.#chosen.clear();
    this.#parts.list?.replaceChildren();
  }

  #renderStorageReport(report: Partial<StorageReport>): void {
    const { list } = this.#parts;
    // Has to be read before `#forget` empties the list. Categories are matched by place: if only
    // the second was open, the second of the new report opens.
    const wereOpen = [...(list?.children ?? [])].map((category) => category.hasAttribute('open'));
    this.#forget();
    this.#report = report;
    const { device, total_bytes, categories = [], last_cleanup, complete } = report;
    setHtml(this.#parts.summary, html`${device || '这台设备'}<b>${formatStorageBytes(total_bytes)}</b>`);
    list?.append(...categories.map(drawCategory));
    for (const [place, category] of [...(list?.children ?? [])].entries())
      category.toggleAttribute('open', wereOpen[place] === true);
    // Missing or 0 bytes mean that there is nothing to tell of an earlier cleanup, so the status
    // speaks of this report instead.
    const deleted = last_cleanup?.deleted_bytes;
    if (deleted) this.#tell(`上次清理释放了 ${formatStorageBytes(deleted)}。`);
    else this.#tell(complete === false ? '有些文件读不到，占用可能不完整。' : '占用明细已更新。');
  }

  #choose(target: EventTarget | null): void {
    if (!(target instanceof HTMLInputElement)) return;
    const id = target.dataset.storageId ?? '';
    // The item is looked up in the report instead of trusting the checkbox, and `deletable` is
    // checked again. Ids are compared as text because that is how the dataset holds them.
    const items = this.#report?.categories?.flatMap((category) => category.items ?? []);
    const item = items?.find((each) => String(each.id) === id && each.deletable);
    if (item && target.checked) this.#chosen.set(id, item);
    else this.#chosen.delete(id);
    this.#updateSelection();
  }

  #updateSelection(): void {
    const { selection } = this.#parts;
    const bytes = [...this.#chosen.values()].reduce((sum, item) => sum + (Number(item.bytes) || 0), 0);
    const { size } = this.#chosen;
    selection?.replaceChildren(size ? `已选 ${count(size)} 项 · ${formatStorageBytes(bytes)}` : '未选择文件');
    // This reads `#isBusy`, so whoever changes that flag calls this method afterwards to bring the
    // button up to date.
    setDisabled(this.#parts.delete, this.#isBusy || size === 0);
  }

  #confirmStorageDeletion(): void {
    if (this.#isBusy || !this.#report || this.#chosen.size === 0) return;
    const items = [...this.#chosen.values()];
    // The scan's id goes along with the choice, tying the deletion to the report in which the
    // files were seen.
    this.#prepared = {
      scan_id: String(this.#report.scan_id ?? ''),
      ids: items.map(({ id }) => id),
      confirmed: true,
    };
    const lines = items.map(
      ({ name, bytes }) => html`<li><span>${name}</span><b>${formatStorageBytes(bytes)}</b></li>`,
    );
    setHtml(this.#question.chosen, html`${lines}`);
    this.confirmation.showModal();
  }

  async #deleteSelectedStorage(): Promise<void> {
    const prepared = this.#prepared;
    if (this.#isBusy || !prepared) return;
    this.#setDeleting(true);
    this.#tell('正在删除所选文件…');
    // The phone's app holds the page up while it deletes.
    await nextTurn();
    try {
      const { deleted_count = 0, deleted_bytes, errors = [] } = await deleteStorageItems(prepared);
      this.confirmation.close();
      const failed = errors.length ? ` ${errors.join('；')}` : '';
      const result = `已删除 ${deleted_count} 份，释放 ${formatStorageBytes(deleted_bytes)}。${failed}`;
      // `refreshStorageReport` returns at once while busy, so the flag is released first; the
      // refresh sets it again itself.
      this.#isBusy = false;
      await this.refreshStorageReport();
      // Told only now, because the refresh has just written its own message over the status.
      this.#tell(result);
      this.#parts.status?.scrollIntoView({ block: 'nearest' });
    } catch (error) {
      this.confirmation.close();
      this.#forget();
      // The closing full stop is cut so that the advice can follow: "A。" becomes "A；请刷新后重新选择。".
      this.#tell(`${errorMessage(error).replace(/。$/, '')}；请刷新后重新选择。`);
    } finally {
      this.#prepared = null;
      this.#setDeleting(false);
    }
  }

  /**
   * Locks both answers of the question and the refresh button together; the delete button follows
   * through `#updateSelection`.
   */
  #setDeleting(isDeleting: boolean): void {
    this.#isBusy = isDeleting;
    setDisabled(this.#question.cancel, isDeleting);
    setDisabled(this.#question.confirm, isDeleting);
    setDisabled(this.#parts.refresh, isDeleting);
    this.#updateSelection();
  }
}
