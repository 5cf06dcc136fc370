import type { Id } from '../../../contract/values';
import { holdCurrent } from '../../core/current';
import { $, isFormControl } from '../../core/dom';
import { errorMessage, errorStatus, isUnanswered } from '../../core/requests/error';
import { showStatusLine } from '../../ui/notices/status-line';
import { setWorking } from '../../ui/working-button';
import { loadPersonal, reloadCalendarPersonal } from '../personal/loading';
import { calendarRequest, sending } from '../request';
import { showStoredChange } from './changes';

type Stored<Input> = Input & { readonly id: Id };

interface RecordFormOptions<Input> {
  /** What the ids of its elements begin with. */
  readonly prefix: string;
  readonly path: string;
  records(): readonly Stored<Input>[];
  read(): Input;
  nameOf(input: Input): string;
  /** The values of an empty form that the markup doesn't have. */
  clear(): void;
  /** What the server has not kept, though it has answered. */
  problemOf?(input: Input, reply: Partial<Stored<Input>> | undefined): string;
}

/** A creation that may or may not have reached the server. */
interface LostCreation<Input> {
  readonly input: Input;
  readonly known: ReadonlySet<Id>;
}

const longestMs = 20_000;
const unknownOutcome = '没有收到答复，不知道是否已保存。请再按一次保存，会先核对，不会重复。';
const deletedElsewhere = '这条记录已在别处删除。还需要的话，再按一次保存，会重新建立。';

/** The form in which one kind of record is made and changed. One save at a time. */
export class RecordForm<Input extends object> {
  readonly #options: RecordFormOptions<Input>;
  #opened = 0;
  #isSaving = false;
  #lost: LostCreation<Input> | null = null;

  constructor(options: RecordFormOptions<Input>) {
    this.#options = options;
  }

  get element(): HTMLFormElement | null {
    return $<HTMLFormElement>(`#${this.#options.prefix}Form`);
  }

  /** Empty while a new record is made. */
  get id(): Id {
    return this.#idField?.value ?? '';
  }

  get #idField(): HTMLInputElement | null {
    return $(`#${this.#options.prefix}Id`);
  }

  reset(): void {
    this.#opened += 1;
    this.#lost = null;
    const { element } = this;
    element?.reset();
    if (element) element.inert = false;
    for (const fold of element?.querySelectorAll('details') ?? []) fold.open = false;
    this.#edit('');
    this.#say('');
    this.#options.clear();
  }

  /** `fill` writes the record into the fields. */
  begin(id: Id, fill: () => void): void {
    this.reset();
    this.#edit(id);
    fill();
    this.element?.scrollIntoView({ block: 'nearest' });
    this.element?.querySelector<HTMLElement>('input:not([type="hidden"])')?.focus({ preventScroll: true });
  }

  #edit(id: Id): void {
    if (this.#idField) this.#idField.value = id;
    const leaving = this.element?.querySelector<HTMLElement>('[data-cancel-edit]');
    if (leaving) leaving.hidden = !id;
  }

  /** While the user mends it. */
  forgetProblem(): void {
    if (!this.#isSaving) this.#say('');
  }

  #say(text: string, isError = false): void {
    showStatusLine($(`#${this.#options.prefix}Status`), text, isError);
  }

  async save(): Promise<void> {
    if (this.#isSaving || this.#showProblem()) return;
    const input = this.#options.read();
    const isSameForm = holdCurrent(() => this.#opened);
    const free = this.#occupy();
    this.#say('正在保存…');
    try {
      const problem = await this.#send(input);
      // Whoever has opened another record meanwhile goes on with that.
      if (isSameForm() && !problem) this.reset();
      this.#say(problem || `已保存“${this.#options.nameOf(input)}”。`, problem !== '');
    } catch (error) {
      this.#say(isSameForm() ? this.#reasonFor(error) : whyLeftUnsaved(this.#options.nameOf(input), error), true);
      return;
    } finally {
      free();
    }
    await showStoredChange('已保存');
  }

  #reasonFor(error: unknown): string {
    if (this.#letGo(error)) return deletedElsewhere;
    return isUnanswered(error) ? unknownOutcome : errorMessage(error);
  }

  /** Answers whether the record is no longer there: what stands in the form can still become a new one. */
  #letGo(error: unknown): boolean {
    if (!this.id || errorStatus(error) !== 404) return false;
    this.#edit('');
    // The lists show it until the next reading.
    reloadCalendarPersonal().catch(() => {});
    return true;
  }

  /** Answers whether a field is missing or wrong; the line then says which, and the cursor stands there. */
  #showProblem(): boolean {
    const controls = [...(this.element?.elements ?? [])].filter(isFormControl);
    const wrong = controls.find(({ willValidate, validity }) => willValidate && !validity.valid);
    if (!wrong) return false;
    const fold = wrong.closest('details');
    if (fold) fold.open = true;
    this.#say(wrong.dataset.problem ?? wrong.validationMessage, true);
    // A date's picker opens by itself.
    wrong.focus();
    return true;
  }

  /** Nothing is typed into a form whose record is on its way. */
  #occupy(): () => void {
    const { element } = this;
    const button = element?.querySelector<HTMLButtonElement>('[type="submit"]');
    const { activeElement } = document;
    this.#isSaving = true;
    setWorking(button, true);
    if (element) element.inert = true;
    return () => {
      this.#isSaving = false;
      setWorking(button, false);
      if (element) element.inert = false;
      const isFree = document.activeElement === document.body;
      if (isFree && activeElement instanceof HTMLElement) activeElement.focus({ preventScroll: true });
    };
  }

  async #send(input: Input): Promise<string> {
    const { path, records, problemOf } = this.#options;
    const isSameForm = holdCurrent(() => this.#opened);
    const id = this.id || (await this.#findLost());
    const known = new Set(records().map((record) => record.id));
    const signal = AbortSignal.timeout(longestMs);
    try {
      const request = id ? sending('PUT', input) : sending('POST', input);
      const reply = await calendarRequest<Partial<Stored<Input>> | undefined>(
        id ? `${path}/${encodeURIComponent(id)}` : path,
        { ...request, signal },
      );
      const problem = problemOf?.(input, reply) ?? '';
      // The next attempt changes what this one has made.
      if (problem && reply?.id && isSameForm()) this.#edit(reply.id);
      return problem;
    } catch (error) {
      if (!id && isSameForm() && isUnanswered(error)) this.#lost = { input, known };
      throw error;
    }
  }

  /** The record that an unanswered creation has made after all. */
  async #findLost(): Promise<Id> {
    if (!this.#lost) return '';
    const { input, known } = this.#lost;
    await loadPersonal();
    const found = this.#options.records().find((record) => !known.has(record.id) && holds(record, input));
    this.#lost = null;
    if (found) this.#edit(found.id);
    return found?.id ?? '';
  }
}

/** For whoever has another record in the form by now: there the key would save that one. */
function whyLeftUnsaved(name: string, error: unknown): string {
  if (!isUnanswered(error)) return `“${name}”没有保存：${errorMessage(error)}`;
  // The list tells whether it has arrived.
  reloadCalendarPersonal().catch(() => {});
  return `没有收到答复，不知道“${name}”是否已保存。请看一下列表里有没有。`;
}

const holds = (record: object, input: object): boolean =>
  Object.entries(input).every(([name, value]) => Reflect.get(record, name) === value);
