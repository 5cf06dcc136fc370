/*
 * Shows one stage at a time in a single fieldset: closed, the choice of kinds, or the form for one
 * kind. Every change of stage goes through `#setStage`, which refuses while a creation is
 * unsettled and otherwise draws the area anew. Sending, repeating and checking people is left to
 * `PersonCreations`, which reaches back through three callbacks for the current form, for closing
 * and for refreshing the keys. A creation inherited from an earlier creator takes the place of all
 * stages until it is settled.
 */
import { peoplePaths, type TeamPeopleList } from '../../../contract/people';
import { setHtml } from '../../core/dom';
import { createTeamButton, type TeamButtonKind } from '../fields/button';
import type { TeamField } from '../fields/field';
import { renderCreatorChoice } from './choice';
import type { Creator, CreatorHost } from './creator-host';
import type { CreationKind } from './device-labels';
import { goOnWithEnter } from './enter-key';
import { PersonCreations } from './person-creations';
import { createPersonForm, type PersonForm } from './person-form';
import { createRegisterForm } from './register-form';

/** Empty while nothing is chosen. */
type Stage = '' | 'choice' | CreationKind;

/**
 * Shared by the key that opens the choice and the one that first enables the store, so both states
 * offer the same words.
 */
const begin = '添加人员或设备';

/** Forms for new people, devices and places at the till: first what it is, then as little as possible. */
export const createCreator = (host: CreatorHost): Creator => new CreatorForms(host);

class CreatorForms implements Creator {
  readonly area = document.createElement('fieldset');
  readonly #host: CreatorHost;
  readonly #creations: PersonCreations;
  #stage: Stage = '';
  /**
   * Stays null for a register, which has no draft that could be sent again.
   */
  #form: PersonForm | null = null;
  #firstField: TeamField | null = null;
  /** Stands in for the forms while the store looks after nobody here. */
  #isOff = false;
  /** Keys that mean nothing before a creation has been sent, and when each of them does. */
  #laterKeys: { key: HTMLButtonElement; isUseful: () => boolean }[] = [];

  constructor(host: CreatorHost) {
    this.#host = host;
    // The callbacks look things up when they are called, because each drawing replaces the form
    // and its keys.
    this.#creations = new PersonCreations(host, {
      form: () => this.#form,
      close: () => this.#setStage(''),
      refresh: () => this.#showLaterKeys(),
    });
    this.area.className = 'team-people-create';
    this.area.dataset.forgets = '';
    goOnWithEnter(this.area);
  }

  /**
   * Draws only when the area is empty or showed the explanation for a store that is off. In every
   * other case the new list is left unused here, so that typed text survives a reload.
   */
  update(): void {
    const list = this.#host.list();
    if (!list) return;
    if (!list.enabled || list.upgrade_required) this.#renderOff(list);
    else if (this.#isOff || !this.area.childElementCount) this.#render();
  }

  offerChoice(): void {
    const isFree = this.#stage === '' && !this.#creations.isUnsettled;
    if (isFree && this.#host.isLive() && !this.#host.isChecking() && this.#host.mayCreate()) this.#setStage('choice');
  }

  /**
   * The creations go first: an unsettled one is put aside for the next creator of this store.
   */
  dispose(): void {
    this.#creations.dispose();
    this.#form = null;
    this.area.replaceChildren();
  }

  /**
   * Refusing here guards all ways out of a form at once. A reopened creation has no payload, so it
   * counts as settled and may move to another form.
   */
  #setStage(stage: Stage): void {
    if (this.#creations.isUnsettled) {
      this.#host.tell('上次新增尚未确认，请先核对或重试原操作。');
      return;
    }
    // Before drawing, since the content depends on what is pending. A reopened number that isn't
    // saved survives this.
    this.#creations.drop();
    this.#stage = stage;
    this.#render();
    if (stage === '') this.#host.closeAddCard();
  }

  /** After a key of the forms: it is gone, so the focus goes on to what has come in its place. */
  #goTo(stage: Stage): void {
    // Cleared first, because `#setStage` may write its refusal into the same line.
    this.#host.tell('');
    this.#setStage(stage);
    if (this.#firstField) focusUnasked(this.#firstField);
    else this.area.querySelector<HTMLElement>('.team-job-option')?.focus();
  }

  /**
   * Whatever belonged to the old elements is reset before `#content` fills it again; otherwise
   * `#laterKeys` would gather keys that have left the page. The keys can be shown or hidden only
   * after that.
   */
  #render(): void {
    const list = this.#host.list();
    if (!list || !this.#host.mayCreate()) return;
    this.#isOff = false;
    this.#form = null;
    this.#firstField = null;
    this.#laterKeys = [];
    this.area.dataset.stage = this.#stage || 'closed';
    this.area.replaceChildren(...this.#content(list));
    this.#showLaterKeys();
  }

  #content(list: TeamPeopleList): HTMLElement[] {
    // Comes before the stage is looked at, so no form can appear beside a creation that nobody has
    // confirmed.
    if (this.#creations.pending?.quarantined) return this.#unsettledCreation();
    if (this.#stage === '') {
      const key = this.#button(begin, () => this.#goTo('choice'), 'main');
      key.classList.add('team-creator-open');
      return [key, paragraph('给店里每个人一个编号，各用各的设备。')];
    }
    if (this.#stage === 'choice') return this.#choice(list);
    return [this.#button('返回选择', () => this.#goTo('choice'), 'bare'), ...this.#formFor(this.#stage, list)];
  }

  #choice(list: TeamPeopleList): HTMLElement[] {
    const choice = document.createElement('div');
    setHtml(choice, renderCreatorChoice(list));
    for (const key of choice.querySelectorAll<HTMLButtonElement>('[data-device-role]')) {
      key.addEventListener('click', () => {
        if (this.#host.isLive()) this.#goTo(key.dataset.deviceRole as CreationKind);
      });
    }
    return [choice, row(this.#button('取消', () => this.#goTo('')))];
  }

  #formFor(kind: CreationKind, list: TeamPeopleList): HTMLElement[] {
    if (kind === 'register') {
      const form = createRegisterForm(this.#host, list);
      this.#firstField = form.firstField;
      // Runs under the same lock as people, so a register and a person can't be saved at once.
      const save = this.#button(
        '保存收银台',
        () => this.#creations.alone(() => this.#saveRegister(form.submit)),
        'main',
      );
      save.disabled = form.isBlocked;
      return [form.element, row(save)];
    }
    this.#form = createPersonForm(this.#host.storeId, kind, list);
    this.#firstField = this.#form.firstField;
    // These are arrow functions held in fields, so they keep their `this` when taken out and
    // handed to keys.
    const { submit, check } = this.#creations;
    return [
      this.#form.element,
      paragraph('保存后在人员卡片里生成授权码，由本人激活并设置密码。'),
      row(
        this.#button('保存', submit, 'main'),
        this.#newReopenKey(() => this.#host.tell('可以修改后再保存。')),
        this.#later(this.#button('核对结果', check, 'bare'), () => this.#creations.isUnsettled),
        this.#later(
          this.#button('再添加一个', () => this.#startAnother(), 'bare'),
          () => this.#creations.pending?.saved === true,
        ),
      ),
    ];
  }

  #startAnother(): void {
    if (this.#creations.isBusy) return;
    // The message follows because `#goTo` empties the line.
    this.#goTo('choice');
    this.#host.tell('上一份资料已保存，请选择下一位。');
  }

  async #saveRegister(submit: () => Promise<boolean>): Promise<void> {
    // False from the form means that nothing was saved: the form stays as it is and the list isn't
    // read again.
    if (!(await submit()) || !this.#host.isLive()) return;
    this.#setStage('');
    this.#host.tell('收银台已保存。');
    await this.#host.reload();
  }

  /**
   * Retrying needs the payload. When only the number was found in storage, checking is the one
   * thing offered at first.
   */
  #unsettledCreation(): HTMLElement[] {
    const { check, retry, pending } = this.#creations;
    return [
      paragraph('上次新增还没有得到确认。请先核对，以免同一个人添加两次。'),
      row(
        this.#button('核对结果', check, 'main'),
        ...(pending?.payload ? [this.#button('重试上次新增', retry)] : []),
        this.#newReopenKey(() => this.#goTo('choice')),
      ),
    ];
  }

  /**
   * The creation is reopened before `goOn`, which may change the stage and would be refused while
   * it is unsettled.
   */
  #newReopenKey(goOn: () => void): HTMLButtonElement {
    const key = this.#button('重新填写', () => {
      this.#creations.reopen();
      this.#showLaterKeys();
      goOn();
    });
    return this.#later(key, () => this.#creations.isUnknownToServer);
  }

  #later(key: HTMLButtonElement, isUseful: () => boolean): HTMLButtonElement {
    this.#laterKeys.push({ key, isUseful });
    return key;
  }

  /**
   * Runs after each drawing and after each action of the creations, since `isUseful` depends on
   * state that changes without a new drawing.
   */
  #showLaterKeys(): void {
    for (const { key, isUseful } of this.#laterKeys) key.hidden = !isUseful();
  }

  /** The owner decides whether the shop's people are looked after here; reading the page changes nothing. */
  #renderOff(list: TeamPeopleList): void {
    // Makes the next `update` draw the forms although the area isn't empty.
    this.#isOff = true;
    this.#form = null;
    const explanation = list.upgrade_required
      ? '资料管理需要店主明确升级后才能新增，读取页面不会自动升级。'
      : '这家门店还没有启用人员资料管理。';
    const label = list.upgrade_required ? '升级人员资料' : begin;
    const way = list.can_enable
      ? row(this.#button(label, () => this.#enable(), 'main'))
      : paragraph('请联系店主启用。');
    this.area.replaceChildren(paragraph(explanation), way);
  }

  async #enable(): Promise<void> {
    // When this fails nothing below runs, so the explanation and its key stay for another try.
    await this.#host.request(peoplePaths.enable, { store_id: this.#host.storeId });
    this.area.replaceChildren();
    await this.#host.reload();
    // Asked again after the reload, because the right to create may have come with the new list.
    if (this.#host.isLive() && this.#host.mayCreate()) this.#setStage('choice');
  }

  #button(label: string, action: () => unknown, kind?: TeamButtonKind): HTMLButtonElement {
    return createTeamButton(label, action, this.#host, kind);
  }
}

/** Whoever goes elsewhere from a field that he never went to has left nothing out. */
function focusUnasked({ control, show }: TeamField): void {
  control.focus();
  // Once only: leaving the field empty the first time clears its message, a filled field keeps it,
  // and later departures are treated as usual.
  control.addEventListener('blur', () => control.value || show(''), { once: true });
}

function paragraph(text: string): HTMLElement {
  const element = document.createElement('p');
  element.className = 'note';
  element.textContent = text;
  return element;
}

function row(...keys: HTMLElement[]): HTMLElement {
  const element = document.createElement('div');
  element.className = 'team-creator-keys';
  element.append(...keys);
  return element;
}
