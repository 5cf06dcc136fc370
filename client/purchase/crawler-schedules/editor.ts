/*
 * Builds the form in which a wholesaler's schedules are put together, and keeps its fields in
 * order. The markup comes first with empty weekday rows; `initializeScheduleEditors` then fills
 * rows and times into whatever editors the page holds. `switchScheduleMode` answers changes of the
 * repeat list by hiding the panels of the other modes. Supplier, branch and values live in data
 * attributes and inputs, from which they are read when a schedule is added.
 */
import { html, type Markup, rawHtml, setHtml } from '../../core/dom';
import { icon } from '../../ui/look/icons';
import type { Branches } from '../wholesalers';
import { defaultTime, inAnHour, weekdayNames } from './times';

/** Where a wholesaler's schedules are listed, and new ones are put together. */

const choice = (label: string, names: readonly string[]): Markup =>
  html`<label class="field"><span class="cap">${label}</span>
    <select class="box" data-schedule-branch>${names.map((name) => html`<option>${name}</option>`)}</select></label>`;

/** `branches` with a single name are no choice. */
export function scheduleArea(supplier: string, branches?: Branches): Markup {
  // One name goes into `data-branch` and no list is drawn: ['AMBA'] gives "AMBA". With ['AMBA',
  // 'Interior'] there is a list and `data-branch` stays empty, as it does without branches.
  const { label = '', names = [] } = branches ?? {};
  const fixed = names.length === 1 && names[0];
  return html`<div class="crawler-schedule" data-schedule-site="${supplier}">
    <header><h4>自动采集</h4><span class="note">最多 8 个定时 · Buenos Aires 时间</span></header>
    <div class="crawler-fields" data-schedule-controls data-supplier="${supplier}" data-branch="${fixed || ''}">
      ${names.length > 1 && choice(label, names)}
      <label class="field"><span class="cap">重复</span>
        <select class="box" data-schedule-repeat>
          <option value="once">执行一次</option><option value="daily">每天</option><option value="weekly">每周</option>
        </select></label>
      <label class="field" data-schedule-mode-panel="once"><span class="cap">定时日期和时间</span>
        <input class="box" type="datetime-local" step="1" data-schedule-once></label>
      <label class="field hidden" data-schedule-mode-panel="daily"><span class="cap">每天执行时间</span>
        <input class="box" type="time" step="1" data-schedule-daily value="${defaultTime}"></label>
      <div class="crawler-weekdays hidden" data-schedule-mode-panel="weekly" data-schedule-weekdays></div>
      <button class="key" type="button" data-add-schedule>${rawHtml(icon('plus', 'small'))}添加定时</button>
    </div>
    <ul class="crawler-schedules" data-schedule-list="${supplier}"><li class="note">尚无预约</li></ul>
  </div>`;
}

/**
 * The row's index is the weekday's number, so the order of `weekdayNames` decides what the ticked
 * value means. Each row has a time of its own, whether ticked or not.
 */
const weekdayRow = (name: string, weekday: number): Markup =>
  html`<div data-schedule-weekday>
    <label class="tick"><input type="checkbox" value="${weekday}"><i>${rawHtml(icon('check'))}</i>${name}</label>
    <input class="box" type="time" step="1" value="${defaultTime}" aria-label="${name}执行时间">
  </div>`;

/** Gives editors that are new, or were emptied, the times that most people want. */
export function initializeScheduleEditors(): void {
  const soon = inAnHour();
  for (const controls of document.querySelectorAll('[data-schedule-controls]')) {
    const weekdays = controls.querySelector('[data-schedule-weekdays]');
    // Only an empty container gets rows. Calling this again therefore leaves ticks and times that
    // were already chosen.
    if (weekdays?.childElementCount === 0) setHtml(weekdays, html`${weekdayNames.map(weekdayRow)}`);
    preset(controls, '[data-schedule-once]', soon);
    preset(controls, '[data-schedule-daily]', defaultTime);
  }
}

function preset(controls: Element, selector: string, value: string): void {
  const input = controls.querySelector<HTMLInputElement>(selector);
  // Fills a field only while it is empty, so a time that the user has picked survives the next
  // call, and a cleared one gets its preset back.
  if (input) input.value ||= value;
}

/** Shows only the fields of the chosen way to repeat. */
export function switchScheduleMode(event: Event): void {
  const list = event.target;
  // Meant for a listener that hears changes from many controls: anything but a repeat list passes
  // through untouched.
  if (!(list instanceof HTMLSelectElement) || !list.matches('[data-schedule-repeat]')) return;
  event.stopPropagation();
  // Searched from the surrounding site, so the editors of other wholesalers keep their own mode.
  const panels = list.closest('[data-schedule-site]')?.querySelectorAll<HTMLElement>('[data-schedule-mode-panel]');
  // Panels are only hidden and keep their values. With "weekly" chosen, "once" and "daily"
  // disappear, and going back shows what was typed there.
  for (const panel of panels ?? []) panel.classList.toggle('hidden', panel.dataset.scheduleModePanel !== list.value);
}
