/*
 * Builds the buttons and lines of text of the set-up screens and runs what a press starts. A press
 * on an actionButton goes through runSetupAction, which takes page.busy, clears the last message,
 * disables the controls and awaits the action. A thrown error ends in showFailure, which writes
 * through showSetupFeedback into one shared feedback element. A plain setupButton skips that lock.
 */
import { departure, page, part } from './page';
import { SetupError } from './requests';

const sessionExpired = 'LUMATRA_SESSION_EXPIRED';
const expiryPhrase = '登录已过期';
const signInAgain = '/login?next=database-setup&reauth=1';

export function setupButton(text: string, press: () => unknown, main = false): HTMLButtonElement {
  const button = document.createElement('button');
  button.type = 'button';
  button.className = main ? 'key main tall primary' : 'key';
  button.textContent = text;
  button.addEventListener('click', press);
  return button;
}

export function paragraph(text: string, className = ''): HTMLParagraphElement {
  const line = document.createElement('p');
  line.className = className;
  line.textContent = text;
  return line;
}

export function showSetupFeedback(message = '', offerSignIn = false): void {
  const feedback = part('feedback');
  feedback.replaceChildren(message);
  if (offerSignIn) feedback.append(setupButton('重新登录柏砚账号', () => departure.open(signInAgain)));
  // The mark of failure is dropped with each message, so showFailure has to add it after this has
  // run.
  feedback.classList.remove('failed');
  feedback.hidden = message === '';
}

export function showFailure(error: unknown): void {
  const message = (error instanceof Error && error.message) || '操作没有完成，请重试。';
  // The code tells an expired session; the phrase tells it too where an error came without that
  // code.
  const isExpired = (error instanceof SetupError && error.code === sessionExpired) || message.includes(expiryPhrase);
  if (isExpired) showSetupFeedback('柏砚账号登录已过期，请重新登录。', true);
  else showSetupFeedback(message);
  part('feedback').classList.add('failed');
}

/** Runs one action of the user and tells how it failed; a second one meanwhile does nothing. */
export async function runSetupAction(action: () => unknown): Promise<void> {
  if (page.busy) return;
  page.busy = true;
  showSetupFeedback();
  const back = part<HTMLButtonElement>('back');
  // Read before the disabling below, which can take the focus from the pressed button.
  const pressed = document.activeElement;
  const controls = part('flow-content').querySelectorAll<HTMLButtonElement | HTMLInputElement>('button, input');
  // Only controls that were enabled are taken, so the finally block can't enable one that was
  // disabled for its own reason.
  const held = [...controls].filter((control) => !control.disabled);
  for (const control of [back, ...held]) control.disabled = true;
  try {
    await action();
  } catch (error) {
    showFailure(error);
    const resume = page.activeJob && document.getElementById('resume-job');
    if (resume) resume.hidden = false;
  } finally {
    page.busy = false;
    // A job that is still followed keeps the way back closed, even after an action on it has
    // failed.
    back.disabled = page.activeJob !== null;
    for (const control of held) control.disabled = false;
    regainFocus(pressed);
  }
}

/** A control that was closed meanwhile has lost the focus, and whoever uses the keyboard his place. */
function regainFocus(pressed: Element | null): void {
  const next = part('flow').querySelector<HTMLElement>('button:enabled:not([hidden])');
  const place = pressed instanceof HTMLButtonElement && pressed.isConnected ? pressed : next;
  place?.focus();
}

/** A button whose action runs alone. */
export function actionButton(text: string, action: () => unknown, main = false): HTMLButtonElement {
  return setupButton(text, () => runSetupAction(action), main);
}
