/*
 * Builds the fields that each kind of activity shares and reads them back as the part of the
 * request they stand for. A new activity starts with today, a month's period and all days; a
 * stored one starts with its own values. `check` only marks the fields with messages and `read`
 * doesn't check again, so a caller has to run `check` and look for problems before it reads.
 */
import type { PromotionRule } from '../../../contract/promotions';
import type { Id } from '../../../contract/values';
import { html, setHtml } from '../../core/dom';
import {
  describePromotionSchedule,
  PROMOTION_WEEKDAY_CHARS,
  PROMOTION_WEEKDAY_ORDER,
  promotionLimits,
  promotionWeekdays,
  slotHours,
} from '../../core/prices/offer-schedule';
import { addMonths, deviceTime, movedToMonth } from '../../ui/dates/values';
import { promotionPeriodMessage } from '../dates/end-dates';
import { setupDateRange } from '../dates/range';
import { duplicateRuleNameMessage } from '../kit/activities';
import { createLabelledField } from '../kit/fields';
import type { ActivityInput } from '../kit/writes';

/** Name, period and days: what every activity has. */
export interface GeneralFields {
  /**
   * A text area, yet `read` makes a single line of it.
   */
  readonly name: HTMLTextAreaElement;
  readonly weekdays: HTMLFieldSetElement;
  /** Marks what can't be saved as it is: the day may be another one than when it was filled in. */
  check(): void;
  read(): Pick<ActivityInput, 'name' | 'starts_on' | 'ends_on' | 'weekdays'>;
}

/**
 * Limits typing only: the browser doesn't apply `maxlength` to a value set by code.
 */
const mostLetters = 100;

/** A long name wraps, so that all of it can be read on the phone. */
function createNameField(container: Element, value: string): HTMLTextAreaElement {
  const label = document.createElement('label');
  label.className = 'field promo-name';
  setHtml(
    label,
    html`<span class="cap">活动名称</span>
      <span class="box"><textarea name="name" rows="1" maxlength="${mostLetters}" enterkeyhint="next">${value}</textarea></span>`,
  );
  container.append(label);
  const field = label.querySelector('textarea');
  if (!field) throw new Error('The name has no field.');
  // A name that wraps may be scrolled to its end while typing; this shows its beginning again once
  // the field is left.
  field.addEventListener('blur', () => field.scrollTo({ top: 0 }));
  return field;
}

function createPeriod(container: Element, rule: PromotionRule | undefined): HTMLInputElement[] {
  // The first ten characters are the day and the first seven the month, as the slices here and
  // below use them.
  const today = deviceTime().slice(0, 10);
  const inAMonth = movedToMonth(today, addMonths(today.slice(0, 7), 1), { type: 'date', seconds: false });
  // An activity kept by the day has `starts_on` and `ends_on`. Where one is null, the moment in
  // `starts_at` or `ends_at` is taken and cut down to its day below.
  const stored = rule && [rule.starts_on ?? rule.starts_at, rule.ends_on ?? rule.ends_at];
  // A stored activity without an end gets an empty field, not the month that a new one is offered.
  // Null and undefined both become the empty text.
  const [start = '', end = ''] = (stored ?? [today, inAMonth]).map((day) => day?.slice(0, 10));
  const period = document.createElement('div');
  period.className = 'promo-period';
  container.append(period);
  const fields = [
    createLabelledField(period, '起始', 'starts_on', 'date', start, { required: false }),
    createLabelledField(period, '结束', 'ends_on', 'date', end, { required: false }),
  ] as const;
  setupDateRange(...fields);
  return [...fields];
}

/**
 * The boxes follow the fixed order of the week, not that of `chosen`.
 */
function createWeekdays(container: Element, chosen: readonly number[]): HTMLFieldSetElement {
  const fieldset = document.createElement('fieldset');
  fieldset.className = 'promo-weekdays';
  const days = PROMOTION_WEEKDAY_ORDER.map(
    (day) =>
      html`<label class="chip"><input type="checkbox" name="weekdays" value="${day}" ${chosen.includes(day) && 'checked'}>周${PROMOTION_WEEKDAY_CHARS[day]}</label>`,
  );
  setHtml(fieldset, html`<legend>生效星期</legend>${days}`);
  container.append(fieldset);
  return fieldset;
}

/** `ruleId` tells which activity may have the name already. */
export function createGeneralFields(
  container: Element,
  rule: PromotionRule | undefined,
  ruleId: () => Id | undefined,
): GeneralFields {
  const name = createNameField(container, rule?.name ?? '');
  const [start, end] = createPeriod(container, rule);
  // Without a rule all days are chosen.
  const weekdays = createWeekdays(container, rule ? promotionWeekdays(rule) : PROMOTION_WEEKDAY_ORDER);
  const days = [...weekdays.querySelectorAll('input')];
  // Gives the days in the order of the boxes and as numbers: with only Monday and Sunday checked
  // it is [1, 0].
  const chosenDays = (): number[] => days.flatMap(({ checked, value }) => (checked ? [Number(value)] : []));
  // An activity from another program may hold for some hours only; here it is kept by the day.
  if (rule?.schedule?.some(slotHours)) {
    const hours = document.createElement('p');
    // Shown only when some slot of the stored schedule has hours. `read` returns days without
    // hours, so the note below tells the user what a change of dates or days does.
    hours.textContent = `现在${promotionLimits(rule)}`;
    const note = document.createElement('p');
    note.className = 'note promo-schedule-note';
    note.textContent = '修改日期或星期后，全天生效。';
    note.title = `现在：${describePromotionSchedule(rule.schedule)}`;
    container.append(hours, note);
  }
  return {
    name,
    weekdays,
    // Sets each message anew, and an empty one lifts the mark from an earlier check. Otherwise a
    // corrected field would go on blocking the save.
    check() {
      const text = name.value.trim();
      // A name of blanks counts as none. The duplicate check gets the id, so that an activity
      // isn't refused for its own name.
      name.setCustomValidity(text ? duplicateRuleNameMessage(text, ruleId()) : '请填写活动名称');
      end?.setCustomValidity(promotionPeriodMessage(start?.value ?? null, end.value, end.defaultValue));
      // The first box carries the message for the whole group.
      days[0]?.setCustomValidity(chosenDays().length ? '' : '请至少选择一天');
    },
    // Line breaks and repeated blanks in the name become one blank. An emptied date goes out as
    // null, which leaves that side of the period open.
    read: () => ({
      name: name.value.trim().replace(/\s+/g, ' '),
      starts_on: start?.value || null,
      ends_on: end?.value || null,
      weekdays: chosenDays(),
    }),
  };
}
