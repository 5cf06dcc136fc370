import { type ExportJob, isBusy } from './job';
import { buildPreviewDialog } from './preview-dialog';

interface PreviewActions {
  save(index: number): void;
  saveAll(): void;
  /** However it was closed. */
  closed(): void;
}

/** Shows the pages one by one, before any of them is saved. */
export class Preview {
  readonly #job: ExportJob;
  readonly #parts = buildPreviewDialog();
  #shown = 0;

  constructor(job: ExportJob, actions: PreviewActions) {
    this.#job = job;
    const { dialog, previous, next, save, saveAll, close } = this.#parts;
    saveAll.hidden = job.pages.length === 1 || !window.VarnoAndroid;
    previous.addEventListener('click', () => this.#turn(-1));
    next.addEventListener('click', () => this.#turn(1));
    save.addEventListener('click', () => actions.save(this.#shown));
    saveAll.addEventListener('click', actions.saveAll);
    close.addEventListener('click', () => dialog.close());
    dialog.addEventListener('close', actions.closed);
    document.body.append(dialog);
  }

  /** Answers whether it was still wanted once the first page could be seen. */
  async open(isStillWanted: () => boolean): Promise<boolean> {
    await this.#show(0);
    const isWanted = isStillWanted();
    if (isWanted) this.#parts.dialog.showModal();
    else this.remove();
    return isWanted;
  }

  remove(): void {
    URL.revokeObjectURL(this.#parts.picture.src);
    this.#parts.dialog.remove();
  }

  /** After anything that is saved, or waits for it, has changed. */
  refresh(): void {
    const { pages, saved, savingPage } = this.#job;
    const { previous, next, save, saveAll } = this.#parts;
    const busy = isBusy(this.#job);
    const isSaved = saved.has(this.#shown);
    previous.disabled = busy || this.#shown === 0;
    next.disabled = busy || this.#shown === pages.length - 1;
    save.disabled = busy || isSaved;
    saveAll.disabled = busy || saved.size === pages.length;
    if (isSaved) save.textContent = '已保存';
    else save.textContent = savingPage === null ? '保存' : '保存中';
  }

  /** `result` says how a try at saving has ended. */
  say(text: string, result = ''): void {
    const { message } = this.#parts;
    message.textContent = text;
    message.removeAttribute('data-export-result');
    if (!result) return;
    // Laid out without its mark first, the second success in a row flashes like the first one
    message.getBoundingClientRect();
    message.dataset.exportResult = result;
  }

  async #turn(step: number): Promise<void> {
    const turn = async (): Promise<void> => {
      const index = this.#shown + step;
      if (!isBusy(this.#job) && this.#job.pages[index]) await this.#show(index);
    };
    await (window.VarnoPageFeedback?.run(this.#parts.page, turn) ?? turn());
  }

  async #show(index: number): Promise<void> {
    const page = this.#job.pages[index];
    if (!page) return;
    const { picture } = this.#parts;
    this.#shown = index;
    URL.revokeObjectURL(picture.src);
    picture.src = URL.createObjectURL(page.blob);
    picture.width = page.width;
    picture.height = page.height;
    this.#parts.page.textContent = `${index + 1} / ${this.#job.pages.length}`;
    this.refresh();
    this.say('');
    // Shown in any case: what can't be decoded here may still be saved
    await picture.decode().catch(() => undefined);
  }
}
