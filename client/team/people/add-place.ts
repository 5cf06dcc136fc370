interface AddPlaceState {
  /** The one who looks has no right to add anybody. */
  isRefused: boolean;
  isChecking: boolean;
}

const waiting = '请等待设备资料核对后选择设备用途。';
const checking = '正在核对设备添加权限…';
const notAllowed = '当前账号不能添加人员和设备，请联系店主。';

const line = (text: string): HTMLParagraphElement => {
  const paragraph = document.createElement('p');
  paragraph.className = 'note';
  paragraph.textContent = text;
  return paragraph;
};

/** Where the forms for new people stand: in a card of their own, where the page has one, else above the list. */
export class AddPlace {
  readonly card: HTMLDetailsElement | null = null;
  readonly #body: HTMLElement | null = null;
  readonly #area: HTMLFieldSetElement;
  readonly #permission = line(checking);
  readonly #message = line('');
  readonly #listening = new AbortController();

  constructor(container: HTMLElement, area: HTMLFieldSetElement, offerChoice: () => void) {
    this.#area = area;
    const page = container.closest('[data-device-workspace-split]');
    const body = page?.querySelector<HTMLElement>('#storeDeviceAddBody');
    if (!body) return;
    this.#body = body;
    this.card = body.closest('details');
    this.#message.className = 'team-people-answer';
    this.#message.role = 'status';
    body.replaceChildren(area, this.#message, this.#permission);
    const { signal } = this.#listening;
    this.card?.addEventListener('toggle', () => this.card?.open && offerChoice(), { signal });
  }

  /** False when the page has no card for them: the list takes the forms in. */
  get isApart(): boolean {
    return this.#body !== null;
  }

  show({ isRefused, isChecking }: AddPlaceState): void {
    this.card?.setAttribute('data-checking', String(isChecking));
    this.#area.disabled = isChecking;
    this.#area.hidden = isRefused;
    this.#permission.hidden = !isRefused && !isChecking;
    this.#permission.textContent = isChecking ? checking : notAllowed;
  }

  /** True when the one who fills in a form reads it here; the list's own line is somewhere else on the page. */
  tell(text: string): boolean {
    const isRead = this.card?.open === true;
    this.#message.textContent = isRead ? text : '';
    return isRead;
  }

  dispose(): void {
    this.#listening.abort();
    this.#area.remove();
    this.#message.remove();
    this.#permission.remove();
    if (this.#body?.childElementCount === 0) this.#body.append(line(waiting));
  }
}
