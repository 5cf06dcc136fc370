/*
 * Offers each known account as a chip that adds or removes its line in the grants field. The text
 * of that field is the only state: a press rewrites the text, and the chips are then marked from
 * it. Rights typed by hand and rights given by a press therefore can't drift apart once markPeople
 * has run.
 */
import type { ScaleTrackingSettings } from '../../../contract/scale-labels';
import { $, html, setHtml } from '../../core/dom';
import { grantLine, userOfLine } from './grant-lines';

/** The shop's people by name, so that nobody must know their numbers: pressed, they get a line of rights or lose it. */

const usualRights = ['read', 'scan'];

const grantsField = (): HTMLTextAreaElement | null => $<HTMLTextAreaElement>('#scaleRuleForm [name="grants"]');
const grantLines = (): string[] => (grantsField()?.value ?? '').split('\n').filter((line) => line.trim());

export function showPeople({ grant_accounts, suggested_accounts }: ScaleTrackingSettings): void {
  // Where both lists have the same key, the later spread wins, so an account with grants replaces
  // its suggestion and appears once.
  const people = Object.values({ ...suggested_accounts, ...grant_accounts });
  const chips = people.map(
    ({ user_number, display_name }) =>
      html`<button class="chip" type="button" data-scale-user="${user_number}">${display_name}<small>${user_number}</small></button>`,
  );
  setHtml($('#scalePeople'), chips.length ? html`${chips}` : html`<p class="note">还没有给别的柏砚账号授权。</p>`);
  markPeople();
}

export function markPeople(): void {
  const listed = new Set(grantLines().map(userOfLine));
  for (const chip of document.querySelectorAll<HTMLElement>('#scalePeople [data-scale-user]')) {
    const isListed = listed.has(chip.dataset.scaleUser ?? '');
    chip.classList.toggle('on', isListed);
    chip.ariaPressed = String(isListed);
  }
}

export function pressPerson({ target }: Event): void {
  const user = target instanceof Element && target.closest<HTMLElement>('[data-scale-user]')?.dataset.scaleUser;
  const field = grantsField();
  if (!user || !field) return;
  const lines = grantLines();
  // If filtering removes nothing, the person had no line and gets one with the usual rights. With
  // only "100482：查看" in the field, pressing 100977 adds "100977：查看，扫码". Pressing again drops that
  // whole line, along with any rights changed in it by hand.
  const others = lines.filter((line) => userOfLine(line) !== user);
  const isNew = others.length === lines.length;
  field.value = (isNew ? [...lines, grantLine(user, usualRights)] : others).join('\n');
  markPeople();
}
