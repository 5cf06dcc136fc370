import { type CreationCheck, type PersonCreation, peoplePaths, type TeamPersonRecord } from '../../../contract/people';
import { isRecord } from '../../core/json-record';
import { errorMessage, errorStatus } from '../../core/requests/error';
import { reasonOf } from '../../core/requests/refusals';
import { announceCreation } from './announcement';
import type { CreatorHost } from './creator-host';
import {
  draftOf,
  forgetCreation,
  isPersonOf,
  newCreation,
  noteSent,
  type PendingPersonCreation,
  type PersonDraft,
  quarantine,
  unsettledCreation,
} from './pending-creation';
import type { PersonForm } from './person-form';

/** Where the creations are shown. */
interface CreationView {
  form(): PersonForm | null;
  /** Takes form and creation away. */
  close(): void;
  /** What can be done about the creation has changed. */
  refresh(): void;
}

const noStore = '当前门店尚未就绪，请先连接门店，再添加人员和设备。';
const unconfirmed = '上次新增结果仍未确认，原请求编号和内容已保留，请核对或重试原操作。';

const sameText = (one: PersonDraft, other: PersonDraft): boolean => JSON.stringify(one) === JSON.stringify(other);

/**
 * Makes people, each of them once. What was sent first is sent again, under the same number, until the server has said
 * what became of it; until then nothing else begins.
 */
export class PersonCreations {
  pending: PendingPersonCreation | null;
  /** The server has just said that it knows nothing of the pending creation. */
  isUnknownToServer = false;
  isBusy = false;
  readonly #host: CreatorHost;
  readonly #view: CreationView;

  constructor(host: CreatorHost, view: CreationView) {
    this.#host = host;
    this.#view = view;
    this.pending = host.isDraft ? null : unsettledCreation(host);
  }

  /** Sent, and nobody knows yet what became of it. */
  get isUnsettled(): boolean {
    return this.pending !== null && !this.pending.saved && (this.pending.payload !== null || this.pending.quarantined);
  }

  /** One thing at a time; what is pressed meanwhile is ignored. */
  async alone(action: () => Promise<void>): Promise<void> {
    if (this.isBusy || !this.#host.isLive()) return;
    this.isBusy = true;
    try {
      await action();
    } finally {
      this.isBusy = false;
      this.#view.refresh();
    }
  }

  submit = (): Promise<void> => this.alone(() => this.#submit());
  check = (): Promise<void> => this.alone(() => this.#check());
  retry = (): Promise<void> => this.alone(() => this.#retry());

  /** The form may be filled in anew. Its number stays: should the first creation arrive after all, it is still one person. */
  reopen(): void {
    if (!this.pending) return;
    forgetCreation(this.#host, this.pending);
    this.pending = { ...newCreation(this.pending.requestId), reopened: true };
    this.isUnknownToServer = false;
  }

  /** For another form. A number that was sent once goes on to it. */
  drop(): void {
    if (this.pending?.reopened && !this.pending.saved) return;
    if (this.pending) forgetCreation(this.#host, this.pending);
    this.pending = null;
  }

  dispose(): void {
    if (this.pending && this.isUnsettled) quarantine(this.#host, this.pending);
  }

  async #submit(): Promise<void> {
    const form = this.#view.form();
    if (!form) return;
    const refusal = this.#refusal(form);
    if (refusal) {
      this.#host.tell(refusal);
      return;
    }
    const draft = this.pending?.payload ? draftOf(this.pending.payload) : form.draft();
    form.clearMarks();
    this.pending ??= newCreation();
    this.pending.payload ??= { ...draft, request_id: this.pending.requestId };
    noteSent(this.#host, this.pending);
    try {
      const person = await this.#send(this.pending.payload);
      await this.#finish(person, !sameText(form.draft(), draft));
    } catch (error) {
      if (this.#host.isLive()) this.#tellFailure(form, this.pending, error);
    }
  }

  /** Why nothing can be sent now; empty when it can. */
  #refusal(form: PersonForm): string {
    if (!this.#host.mayCreate()) return '当前账号没有添加人员和设备的权限。';
    if (this.pending?.saved) return '这份资料已经保存，不会重复添加。要添加下一位，请按“再添加一个”。';
    const problem = this.pending?.payload ? '' : form.check();
    if (problem) return problem;
    if (this.#host.isDraft) return noStore;
    if (this.#host.isChecking()) return '正在核对门店资料，请稍候再保存。';
    const canSave = this.#host.list()?.can_manage_devices === true;
    return canSave ? '' : '请更新门店电脑后再保存设备资料，当前输入已保留。';
  }

  #send = (payload: PersonCreation): Promise<TeamPersonRecord> =>
    this.#host.request<TeamPersonRecord>(peoplePaths.profiles, payload);

  #tellFailure(form: PersonForm, pending: PendingPersonCreation, error: unknown): void {
    const field = isRecord(error) && typeof error.field === 'string' ? error.field : '';
    const message = errorMessage(error) || '没有保存。';
    const isDefinite = [400, 422].includes(errorStatus(error)) && field !== '' && !pending.hadUnknown;
    if (isDefinite) this.#reject(pending);
    else pending.hadUnknown = true;
    form.mark(field, message);
    const next = isDefinite
      ? '修改后可以再保存。'
      : '还不知道是否已添加：再按“保存”会原样重发，不会重复；也可以先按“核对结果”。';
    this.#host.tell(`${reasonOf(message)}。${next}`);
  }

  /** Nobody was made of it, and nobody will be. */
  #reject(pending: PendingPersonCreation): void {
    forgetCreation(this.#host, pending);
    if (pending.reopened) pending.payload = null;
    else this.pending = null;
  }

  async #check(): Promise<void> {
    const { pending } = this;
    if (this.#host.isDraft) return this.#host.tell(noStore);
    if (!pending) return this.#host.tell('当前没有待核对的创建请求。');
    const body = { store_id: this.#host.storeId, request_id: pending.requestId };
    const { found, profile } = await this.#host.request<CreationCheck>(peoplePaths.check, body);
    if (!this.#host.isLive()) return;
    if (found && profile) {
      const form = pending.quarantined ? null : this.#view.form();
      await this.#finish(
        profile,
        Boolean(form && pending.payload && !sameText(form.draft(), draftOf(pending.payload))),
      );
      return;
    }
    this.isUnknownToServer = this.isUnsettled;
    this.#host.tell('门店里还没有这笔新增。可以原样重试，也可以重新填写；两种都不会重复添加。');
  }

  async #retry(): Promise<void> {
    const payload = this.pending?.quarantined ? this.pending.payload : null;
    if (!payload || payload.store_id !== this.#host.storeId) return;
    if (this.#host.isChecking() || !this.#host.mayCreate()) return;
    try {
      await this.#finish(await this.#send(payload), false);
    } catch {
      if (this.#host.isLive()) this.#host.tell(unconfirmed);
    }
  }

  /** With `keepForm` it holds changes that weren't sent: whoever made them must see that. */
  async #finish(person: TeamPersonRecord, keepForm: boolean): Promise<void> {
    const { pending } = this;
    if (!pending || !this.#host.isLive()) return;
    pending.saved = true;
    this.isUnknownToServer = false;
    forgetCreation(this.#host, pending);
    const isEarlier = pending.reopened && pending.payload !== null && !isPersonOf(person, draftOf(pending.payload));
    if (isEarlier) this.pending = null;
    else if (!keepForm) this.#view.close();
    await announceCreation(this.#host, person, isEarlier ? 'earlier' : keepForm ? 'changed' : 'whole');
  }
}
