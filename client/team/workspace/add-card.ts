/*
 * Fills the body of the card for adding devices until the real forms stand there: with a status
 * line, or on Android with the roles to choose from. A running check reports through
 * showDeviceAddStatus, and clearDeviceAddStatus empties the place once people are on screen. A
 * role chosen early waits for services.loadStaffWorkspace and then presses the matching button of
 * the form. The choice is kept in the aria-pressed of the buttons, not in a variable.
 */
import { $, html, setHtml } from '../../core/dom';
import { isAndroidFullCatalogMode } from '../../core/host/mode';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { deviceLabels } from '../people-creation/device-labels';
import { peopleList, presentResourceId } from './view';

/** The card on which somebody new begins. The forms put themselves into it once the shop has been checked. */

const statusBlock = 'store-device-add-status';
const choices = '[data-team-backup-options]';
const chosen = '已选择用途，正在核对添加权限…';
const chosenWithoutStore = '已选择用途，连接门店后可继续填写。';

export const addCardBody = (): HTMLElement | null => $('#storeDeviceAddBody');

/** The card has the forms for new people already. */
export const hasCreator = (): boolean => Boolean(addCardBody()?.querySelector('.team-people-create'));

interface AddStatusOptions {
  retry?: boolean;
  state?: 'checking' | '';
}

/** What stands where the forms will be. The phone lets the user choose a role meanwhile. */
export function showDeviceAddStatus(message: string, { retry = false, state = '' }: AddStatusOptions = {}): void {
  const body = addCardBody();
  if (!body) return;
  const isChecking = state === 'checking';
  if (isAndroidFullCatalogMode() && (isChecking || retry)) {
    // On Android the roles take the place of the message, so a bad line doesn't stop the choosing.
    // A status left here would also keep handleDeviceAddCardToggle from offering the roles.
    body.querySelector(`.${statusBlock}`)?.remove();
    ensureDeviceAddChoices(body);
    renderDeviceBackupChoices(body);
    return;
  }
  // Android gets here only with a final message without retry, such as a refusal; the roles then
  // go.
  if (!isChecking) body.querySelector(choices)?.remove();
  const block = statusBlockOf(body);
  const key = html`<button class="key" type="button" data-check-team-again>重试核对</button>`;
  setHtml(block, html`<p class="note" role="status">${message}</p>${retry && !isAndroidFullCatalogMode() && key}`);
  block.querySelector('button')?.addEventListener('click', ({ currentTarget }) => {
    if (currentTarget instanceof HTMLButtonElement) void checkAgain(currentTarget);
  });
}

function statusBlockOf(body: HTMLElement): Element {
  const existing = body.querySelector(`.${statusBlock}`);
  if (existing) return existing;
  const block = document.createElement('div');
  block.className = statusBlock;
  const waiting = waitingText(body);
  // Only a lone paragraph is replaced; anything else, such as a form, stays and gets the status
  // above it.
  if (waiting) waiting.replaceWith(block);
  else body.prepend(block);
  return block;
}

const waitingText = (body: HTMLElement): Element | null =>
  body.childElementCount === 1 && body.firstElementChild instanceof HTMLParagraphElement
    ? body.firstElementChild
    : null;

async function checkAgain(button: HTMLButtonElement): Promise<void> {
  button.disabled = true;
  // The check itself says what went wrong.
  await services.loadStaffWorkspace({ useStoreHint: false }).catch(() => {});
  // The check rewrites the status block, so this button may have left the page by now.
  if (button.isConnected) button.disabled = false;
}

/** The forms are there and need neither. */
export function clearDeviceAddStatus(): void {
  for (const block of addCardBody()?.querySelectorAll(`.${statusBlock}, ${choices}`) ?? []) block.remove();
}

function ensureDeviceAddChoices(body: HTMLElement): void {
  if (body.querySelector(`:scope > ${choices}`) || hasCreator()) return;
  const block = document.createElement('div');
  block.dataset.teamBackupOptions = '';
  const buttons = Object.entries(deviceLabels).map(
    ([role, label]) =>
      html`<button class="team-job-option toggle" type="button" data-device-role="${role}" data-initial="${[...label][0]}">${label}</button>`,
  );
  setHtml(block, html`<p class="note">选择设备用途</p>${buttons}`);
  const waiting = waitingText(body);
  if (waiting) waiting.replaceWith(block);
  else body.append(block);
}

/** Lets the roles be chosen; false when there are none to choose from. */
function renderDeviceBackupChoices(body: HTMLElement): boolean {
  const block = body.querySelector<HTMLElement>(choices);
  if (!block) return false;
  const buttons = [...block.querySelectorAll<HTMLButtonElement>('[data-device-role]')];
  for (const button of buttons) {
    button.disabled = false;
    // Only a missing value is set, so a role pressed earlier survives the next check.
    button.ariaPressed ??= 'false';
    // Assigning onclick replaces the former handler; addEventListener would add another one with
    // each check.
    button.onclick = () => void chooseRole(block, buttons, button);
  }
  return true;
}

async function chooseRole(
  block: HTMLElement,
  buttons: readonly HTMLButtonElement[],
  button: HTMLButtonElement,
): Promise<void> {
  const shop = presentResourceId();
  for (const other of buttons) other.ariaPressed = String(other === button);
  tellChoice(block, chosen);
  // True means only that the check didn't reject. With saved people on screen a failed one still
  // resolves, and openForm then finds no button.
  const isReady = await services.loadStaffWorkspace().then(
    () => true,
    () => false,
  );
  // A page that has just opened learns meanwhile which shop it shows, and on which way.
  const isOtherShop = shop !== '' && shop !== presentResourceId();
  // Of two presses during one check only the last goes on: after role A and then role B, A is no
  // longer pressed and stops here. An id that was empty at first and is now 7 doesn't count as
  // another shop.
  if (isOtherShop || button.ariaPressed !== 'true') return;
  if (!isReady || !openForm(button.dataset.deviceRole)) tellChoice(block, chosenWithoutStore);
}

/** Presses the form's own button for the role, which stands there once the store has been checked. */
function openForm(role: string | undefined): boolean {
  const list = peopleList();
  const findButton = () =>
    [...(addCardBody()?.querySelectorAll<HTMLButtonElement>('.team-people-create [data-device-role]') ?? [])].find(
      ({ dataset, disabled }) => dataset.deviceRole === role && !disabled,
    );
  // The creator is opened only when no usable button for the role is there. The button is looked
  // for again afterwards, since opening may have added it.
  if (list && !findButton()) window.VarnoTeamPeople?.openCreator(list);
  const button = findButton();
  button?.click();
  return button !== undefined;
}

function tellChoice(block: HTMLElement, text: string): void {
  let line = block.querySelector<HTMLElement>('[role="status"]');
  if (!line) {
    line = document.createElement('p');
    line.className = 'note';
    line.role = 'status';
    block.append(line);
  }
  line.textContent = text;
}

export function handleDeviceAddCardToggle({ target, currentTarget }: Event): void {
  if (target !== currentTarget || !(target instanceof HTMLDetailsElement) || !target.open) return;
  const body = addCardBody();
  if (!body || state.teamTarget !== 'staff') return;
  if (isAndroidFullCatalogMode()) {
    if (body.querySelector(`.${statusBlock}`)) return;
    ensureDeviceAddChoices(body);
    renderDeviceBackupChoices(body);
    return;
  }
  const isVerified = state.staffWorkspaceVerifiedStore?.scopeKey === services.teamPanelScope();
  // A verified store of the same scope needs no new check, and a button for retrying or enabling
  // leaves the next step to the user. Without this, each opening of the card would ask the store.
  if (isVerified || body.querySelector('[data-check-team-again], [data-enable-team]')) return;
  services.loadStaffWorkspace().catch(() => {
    // The card says itself what went wrong.
  });
}
