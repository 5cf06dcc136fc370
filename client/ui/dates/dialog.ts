/*
 * Builds the date picker's dialog, appends it closed to the page and hands back its parts, so that
 * other code can fill them without searching. The markup holds only the fixed frame; title,
 * limits, wheels, days and messages start empty. The ids are fixed, so a page can hold only one
 * such dialog, and the result of the one call has to be kept.
 */
import { html, rawHtml, setHtml } from '../../core/dom';
import { icon } from '../look/icons';

/** The picker's one dialog, built when it is first needed. */
export interface DateDialog {
  readonly dialog: HTMLDialogElement;
  readonly caption: HTMLElement;
  /**
   * Also names the dialog for screen readers, through `aria-labelledby`.
   */
  readonly title: HTMLElement;
  /** What can be chosen, and for a moment that the end of it is reached. */
  readonly limits: HTMLElement;
  /**
   * Encloses the month's row with its wheels, the weekdays and the days, so hiding it hides them
   * all.
   */
  readonly calendar: HTMLElement;
  readonly previous: HTMLElement;
  readonly next: HTMLElement;
  readonly calendarWheels: HTMLElement;
  readonly weekdays: HTMLElement;
  readonly days: HTMLElement;
  /**
   * Encloses the clock's labels and wheels, apart from the calendar, so either half can be shown
   * alone.
   */
  readonly clock: HTMLElement;
  readonly clockLabels: HTMLElement;
  readonly clockWheels: HTMLElement;
  readonly selection: HTMLElement;
  /**
   * Starts hidden; whoever writes a message has to show it as well.
   */
  readonly error: HTMLElement;
  readonly clear: HTMLElement;
  /**
   * Typed as a button, unlike the other keys, so that it can be disabled.
   */
  readonly confirm: HTMLButtonElement;
}

const key = (name: 'left' | 'right' | 'close') => rawHtml(icon(name));

export function buildDateDialog(): DateDialog {
  const dialog = document.createElement('dialog');
  dialog.id = 'varnoDatePicker';
  dialog.className = 'varno-date-picker';
  dialog.setAttribute('aria-labelledby', 'varnoDateTitle');
  // The cross and 取消 share `data-date-close`, so one handler can serve both. The weekdays begin
  // with Monday, and the blanks before a month's first day have to be counted from there.
  setHtml(
    dialog,
    html`<header>
        <div><small data-part="caption"></small><h2 id="varnoDateTitle"></h2></div>
        <button class="key icon-only varno-date-close" type="button" data-date-close aria-label="关闭">${key('close')}</button>
      </header>
      <p class="varno-date-limits" data-part="limits" role="status"></p>
      <div class="varno-date-body">
        <div class="varno-date-calendar">
          <div class="varno-date-month">
            <button class="key icon-only" type="button" data-part="previous" aria-label="上个月">${key('left')}</button>
            <div class="varno-date-calendar-wheels"></div>
            <button class="key icon-only" type="button" data-part="next" aria-label="下个月">${key('right')}</button>
          </div>
          <div class="varno-date-weekdays" aria-hidden="true">${[...'一二三四五六日'].map((day) => html`<span>${day}</span>`)}</div>
          <div id="varnoDateDays" role="group" aria-label="日历"></div>
        </div>
        <div class="varno-date-clock">
          <div class="varno-date-clock-labels" aria-hidden="true"></div>
          <div class="varno-date-wheels"></div>
        </div>
      </div>
      <p id="varnoDateSelection" role="status"></p>
      <p id="varnoDateError" role="alert" hidden></p>
      <footer>
        <button class="key bare" type="button" data-part="clear">清除</button>
        <button class="key" type="button" data-date-close>取消</button>
        <button class="key main" type="button" data-date-confirm>确定</button>
      </footer>`,
  );
  // A selector that no longer fits the markup fails here, while building, and not later as a null
  // in the middle of a choice. It searches within the dialog, so the page's own elements can't be
  // mistaken for parts.
  const find = (selector: string): HTMLElement => {
    const part = dialog.querySelector<HTMLElement>(selector);
    if (!part) throw new Error(`The date picker has no ${selector}.`);
    return part;
  };
  const confirm = find('[data-date-confirm]');
  // `find` promises only an HTMLElement; this check narrows it to the type that has `disabled`.
  if (!(confirm instanceof HTMLButtonElement)) throw new Error('The date picker has no confirm button.');
  document.body.append(dialog);
  return {
    dialog,
    caption: find('[data-part="caption"]'),
    title: find('#varnoDateTitle'),
    limits: find('[data-part="limits"]'),
    calendar: find('.varno-date-calendar'),
    previous: find('[data-part="previous"]'),
    next: find('[data-part="next"]'),
    calendarWheels: find('.varno-date-calendar-wheels'),
    weekdays: find('.varno-date-weekdays'),
    days: find('#varnoDateDays'),
    clock: find('.varno-date-clock'),
    clockLabels: find('.varno-date-clock-labels'),
    clockWheels: find('.varno-date-wheels'),
    selection: find('#varnoDateSelection'),
    error: find('#varnoDateError'),
    clear: find('[data-part="clear"]'),
    confirm,
  };
}
