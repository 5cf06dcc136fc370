/*
 * Puts a button and a sheet of choices in front of the select that holds the chosen cashier. The
 * select stays the one source of truth: a tap in the sheet sets its value and fires change, and
 * draw reads the SignIn back into label, note and rows. fillChoice rebuilds the select's options
 * after a new list and proposes somebody who is free. Whoever mounts the picker must call remove,
 * or its elements and observers stay behind.
 */
import type { CashierIdentity } from '../../../contract/checkout';
import { html, rawHtml, setHtml } from '../../core/dom';
import { icon } from '../../ui/look/icons';
import { setWorking } from '../../ui/working-button';
import { blockReason, chosenId, isOccupied, occupiedIds, resumedId, type SignIn } from './sign-in';

/** The list of cashiers: a key in the sign-in, and the sheet that it opens. Both live as long as one opening. */

const noRoster = '未取得收银员名单';
const largestLabel = 14;

const optionText = ({ name, number }: CashierIdentity): string => `${name} · ${number}`;

export interface Picker {
  draw(): void;
  remove(): void;
}

export function mountPicker(signIn: SignIn, reload: () => Promise<void>): Picker {
  const { cashier, dialog } = signIn.fields;
  const trigger = document.createElement('button');
  trigger.type = 'button';
  trigger.className = 'key tall wide cashier-picker-trigger';
  trigger.ariaHasPopup = 'dialog';
  setHtml(trigger, html`<span class="cashier-picker-box"><span></span></span>${rawHtml(icon('down', 'small'))}`);
  cashier.after(trigger);
  // Comes after setHtml, because fitLabel looks up the box and label just created.
  const stopFitting = fitLabel(trigger);

  const sheet = document.createElement('dialog');
  sheet.id = 'cashierRosterPicker';
  sheet.className = 'dialog-frame cashier-picker-sheet';
  sheet.ariaLabel = '选择收银员';
  setHtml(
    sheet,
    html`<header class="dialog-head"><h2>选择收银员</h2>
        <button class="key cashier-picker-reload" type="button" data-entry-reload><span aria-hidden="true">⟳</span>刷新</button>
        <button class="key bare close-sign" type="button" data-close-picker aria-label="关闭">×</button>
      </header>
      <p role="status"></p>
      <div class="cashier-choices"></div>`,
  );
  dialog.after(sheet);

  trigger.addEventListener('click', () => sheet.showModal());
  sheet.addEventListener('close', () => {
    // The sheet can also close along with the sign-in, and then the focus isn't pulled back.
    if (dialog.open) trigger.focus({ preventScroll: true });
  });
  sheet.addEventListener('click', (event) => {
    const { target } = event;
    if (!(target instanceof Element)) return;
    const choice = target.closest<HTMLElement>('.cashier-choice');
    const reloading = target.closest<HTMLButtonElement>('[data-entry-reload]');
    if (reloading) {
      setWorking(reloading, true);
      // finally frees the key even when the reading fails.
      void reload().finally(() => setWorking(reloading, false));
    } else if (choice) {
      // The row for resuming the shift carries an empty id and so empties the select.
      cashier.value = choice.dataset.cashier ?? '';
      // Setting a value by script fires no event, so change is sent by hand. It bubbles, so
      // listeners further up hear it too.
      cashier.dispatchEvent(new Event('change', { bubbles: true }));
      sheet.close();
    } else if (target.closest('[data-close-picker]') || isBeside(sheet, event)) sheet.close();
  });

  return {
    draw() {
      const label = trigger.querySelector('.cashier-picker-box > span');
      if (label) label.textContent = triggerText(signIn);
      const note = sheet.querySelector('p');
      if (note) note.textContent = sheetNote(signIn);
      setHtml(sheet.querySelector('.cashier-choices'), html`${choices(signIn)}`);
    },
    remove() {
      stopFitting();
      sheet.remove();
      trigger.remove();
    },
  };
}

/**
 * A click on the backdrop has the dialog itself as its target, just like one on its padding, so
 * the coordinates must tell them apart. With the left edge at 20, a click at 10 is beside.
 */
function isBeside(sheet: HTMLElement, { clientX, clientY }: MouseEvent): boolean {
  const { left, right, top, bottom } = sheet.getBoundingClientRect();
  return clientX < left || clientX > right || clientY < top || clientY > bottom;
}

function triggerText(signIn: SignIn): string {
  const { roster } = signIn;
  // No cashier has the id null, so null finds nobody; nor does an id that isn't on the list.
  const named = (id: number | null): CashierIdentity | undefined => roster.find((cashier) => cashier.id === id);
  const [chosen, resumed] = [named(chosenId(signIn)), named(resumedId(signIn))];
  if (chosen) return optionText(chosen);
  if (resumed) return `继续本班 · ${optionText(resumed)}`;
  return roster.length ? '选择收银员' : noRoster;
}

function sheetNote(signIn: SignIn): string {
  const { roster } = signIn;
  const blocked = blockReason(signIn);
  if (blocked) return blocked;
  if (!roster.length) return noRoster;
  // Without the occupied ids nobody can be counted as free, so the note says the list is a saved
  // one.
  if (!occupiedIds(signIn)) return '显示已保存的名单，开班时核实状态';
  const occupied = roster.filter((cashier) => isOccupied(signIn, cashier)).length;
  // Of five cashiers with two occupied it reads 3 free and 2 on shift.
  return `可选 ${roster.length - occupied} 人 · 已开班 ${occupied} 人`;
}

function choices(signIn: SignIn) {
  const chosen = chosenId(signIn);
  const rows = signIn.roster.map((cashier) => {
    const [isTaken, isChosen] = [isOccupied(signIn, cashier), cashier.id === chosen];
    const state = isTaken ? '已开班' : isChosen ? '已选' : '选择';
    return choice(cashier.id, [cashier.name, cashier.number, state], { isChosen, isTaken });
  });
  // With a shift to resume, a first row leads back to it and counts as chosen while no cashier is.
  if (resumedId(signIn) === null) return rows;
  return [choice('', ['继续本机班次', '↩', '继续'], { isChosen: chosen === null }), ...rows];
}

const choice = (
  id: number | '',
  [name, number, state]: readonly [string, string, string],
  { isChosen, isTaken = false }: { isChosen: boolean; isTaken?: boolean },
) =>
  html`<button class="cashier-choice" type="button" data-cashier="${id}" aria-pressed="${isChosen}" ${rawHtml(isTaken ? 'disabled' : '')}>
    <b>${name}</b><span>${number}</span><small>${state}</small>
  </button>`;

/** The choice behind the key. After another list it stays, as long as that cashier is free. */
export function fillChoice(signIn: SignIn): void {
  const { roster, fields } = signIn;
  const { cashier: select } = fields;
  // An empty select gives 0, which is no cashier's id, as rosterOf accepts only ids above zero.
  const before = Number(select.value);
  const free = roster.filter((cashier) => !isOccupied(signIn, cashier));
  // If 7 was chosen and is now occupied, the first free cashier takes the place. With a shift to
  // resume nobody is proposed and the select is left empty.
  const next = resumedId(signIn) === null ? (free.find(({ id }) => id === before) ?? free[0]) : undefined;
  const options = roster.map((cashier) => {
    const isTaken = isOccupied(signIn, cashier);
    const option = new Option(`${optionText(cashier)}${isTaken ? '（已开班）' : ''}`, String(cashier.id));
    option.disabled = isTaken;
    return option;
  });
  const first = new Option(roster.length ? '请选择收银员' : noRoster, '');
  first.disabled = true;
  select.replaceChildren(first, ...options);
  select.value = next ? String(next.id) : '';
  const proposed = resumedId(signIn) ?? next?.id ?? before;
  // Going from 7 to 3 is news, and so is a first proposal out of several cashiers. A first
  // proposal from a list of one isn't, as nobody else could have been meant.
  const isProposed = proposed !== before && (before > 0 || roster.length > 1);
  if (signIn.mode === 'list' && isProposed) signIn.hasNews = true;
}

/** A long name is written smaller rather than cut. */
function fitLabel(trigger: HTMLElement): () => void {
  const box = trigger.querySelector<HTMLElement>('.cashier-picker-box');
  const label = box?.querySelector('span');
  if (!box || !label) return () => {};
  const fit = (): void => {
    // Back to full size before measuring; otherwise a label once shrunk would be measured small
    // and never grow again.
    label.style.fontSize = `${largestLabel}px`;
    const [room, needed] = [box.clientWidth, label.getBoundingClientRect().width];
    // A box that isn't laid out has no width, and is left alone until the observer reports a size.
    if (room && needed > room) {
      // With 100 pixels of room and 140 needed, 14 becomes 9.9. The spare pixel and rounding down
      // keep the text from spilling over.
      label.style.fontSize = `${Math.floor((largestLabel * 100 * (room - 1)) / needed) / 100}px`;
    }
  };
  const sizes = new ResizeObserver(fit);
  sizes.observe(box);
  const texts = new MutationObserver(fit);
  // Watches the text but not attributes, so the font size that fit sets doesn't call it again.
  texts.observe(label, { childList: true, characterData: true });
  // A font that arrives late changes the width of the text without any change to the text itself.
  void document.fonts.ready.then(fit);
  return () => {
    sizes.disconnect();
    texts.disconnect();
  };
}
