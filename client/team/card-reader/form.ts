/*
 * Builds the foldable form with which a card reader is linked to a till, replaced or taken away.
 * It sends nothing itself: a press calls one of the given answers, and the caller then uses lock
 * and unlock to block the buttons and show a message. A reader already linked fills the fields and
 * adds the key for unlinking.
 */
import type { PaymentTerminal } from '../../../contract/people';
import { html, rawHtml, setHtml } from '../../core/dom';
import { icon } from '../../ui/look/icons';
import { createTeamField } from '../fields/field';

export interface ReaderForm {
  readonly element: HTMLDetailsElement;
  /** While something is sent nothing else can be pressed. */
  lock(message: string): void;
  unlock(message: string): void;
}

/**
 * What the owner does on each press. The form doesn't wait for a result; it changes again only
 * through lock and unlock.
 */
interface ReaderFormAnswers {
  bind(reader: { serial: string; model: string }): void;
  unbind(): void;
  cancel(): void;
}

const longestText = 64;

const cannotSave = '门店设备还没有核对，或者这台设备已停用，暂时不能保存。';

const button = (label: string, look = ''): HTMLButtonElement => {
  const element = document.createElement('button');
  // Without this a button inside a form would submit it; only the save button is turned into a
  // submit button later.
  element.type = 'button';
  element.className = `key ${look}`.trim();
  element.textContent = label;
  return element;
};

/** Opens below what is known of the reader. */
export function createReaderForm(terminal: PaymentTerminal, canSave: boolean, answers: ReaderFormAnswers): ReaderForm {
  const serial = createTeamField('serial', '刷卡机序列号', {
    required: true,
    maxLength: longestText,
    placeholder: '在刷卡机背面的标签上',
    value: terminal.bound ? terminal.serial : '',
  });
  const model = createTeamField('model', '型号', {
    maxLength: longestText,
    placeholder: '例如 Point Smart',
    value: terminal.bound ? terminal.model : '',
  });

  const save = button('保存对应', 'main');
  save.type = 'submit';
  save.disabled = !canSave;
  const cancel = button('取消');
  cancel.addEventListener('click', answers.cancel);
  const actions = document.createElement('div');
  actions.className = 'payment-terminal-actions';
  actions.append(save, cancel);

  const question = document.createElement('div');
  question.className = 'payment-terminal-question';
  // The question opens and closes with 解除对应, which exists only for a linked reader, so unlinking
  // takes two presses.
  question.hidden = true;
  setHtml(question, html`<p>解除后，这个收银台不再使用这台刷卡机。</p>`);
  const confirm = button('确认解除');
  confirm.addEventListener('click', answers.unbind);
  question.append(confirm);
  if (terminal.bound) {
    const unbind = button('解除对应', 'bare');
    unbind.addEventListener('click', () => {
      question.hidden = !question.hidden;
    });
    actions.append(unbind);
  }

  const status = document.createElement('p');
  status.className = 'payment-terminal-status';
  status.setAttribute('role', 'status');
  status.textContent = canSave ? '' : cannotSave;

  const form = document.createElement('form');
  form.append(serial.element, model.element, actions, question, status);
  form.addEventListener('submit', (event) => {
    event.preventDefault();
    // Covers both a locked form and one that can't be saved, however the submit event came about.
    if (save.disabled) return;
    answers.bind({ serial: serial.control.value.trim(), model: model.control.value.trim() });
  });

  const element = document.createElement('details');
  element.className = 'payment-terminal-editor';
  const arrow = html`<span class="fold-toggle" aria-hidden="true">${rawHtml(icon('down', 'small'))}</span>`;
  setHtml(element, html`<summary>${terminal.bound ? '更换刷卡机' : '对应刷卡机'}${arrow}</summary>`);
  element.append(form);

  // Collected once 解除对应 has been added, or lock would miss it. The confirming button sits outside
  // the actions and is listed by itself.
  const buttons = [confirm, ...actions.querySelectorAll('button')];
  return {
    element,
    lock(message) {
      for (const each of buttons) each.disabled = true;
      status.textContent = message;
    },
    unlock(message) {
      // Frees every button but a save that wasn't allowed to begin with; a failed request must not
      // open it.
      for (const each of buttons) each.disabled = each === save && !canSave;
      status.textContent = message;
    },
  };
}
