import { services } from '../../core/services';

/** Why something can't be done at the moment. */
export interface Reason {
  text: string;
  kind: 'pending' | 'error' | 'warning';
}

export interface ActionSlot {
  readonly element: HTMLElement;
  /** Lies over the button while that is disabled, and says why when it is pressed. */
  readonly help: HTMLButtonElement;
}

const helpLabels = { add: '为什么现在不能新增活动', edit: '为什么现在不能修改这个活动' } as const;

/** A disabled button answers nobody, so something must lie over it that does. */
export function createPromotionActionSlot(
  button: HTMLButtonElement,
  action: keyof typeof helpLabels,
  reason: () => Reason,
): ActionSlot {
  const element = document.createElement('span');
  element.className = 'promotion-action';
  element.dataset.action = action;
  const help = document.createElement('button');
  help.type = 'button';
  help.hidden = true;
  help.ariaLabel = helpLabels[action];
  help.addEventListener('click', () => explain(reason(), help));
  button.replaceWith(element);
  element.append(button, help);
  return { element, help };
}

export function explain({ text, kind }: Reason, source: Element): void {
  if (!text) return;
  const notices = window.VarnoSaveResultNotices;
  if (notices) notices.showResult(text, kind, source);
  else services.notice(text, kind === 'error');
}
