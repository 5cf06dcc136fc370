/*
 * Handles ranges to the minute for the receipts and the details. prepare gives the inputs their
 * limits and first values; query calls it again, checks what the inputs hold and returns the
 * bounds or throws a message for the user. verify later compares the bounds in a reply with those
 * in the path it was asked by. A null from query means that no minute range is in use, not that
 * something failed. The state lies in the inputs themselves, including a data attribute that marks
 * them as filled once.
 */
import { salesPaths } from '../../../contract/sales';
import { $ } from '../../core/dom';
import { isRecord } from '../../core/json-record';
import { buenosAiresTime } from '../../ui/dates/buenos-aires-time';
import type { MinuteBounds, SalesMinuteRange } from '../published';
import { isCustomRangeOpen, type SalesPrefix, salesField, salesValue } from './panels';

/** Ranges to the minute, on the shop's clock. Their texts have one width, so they compare as times do. */

type MinutePrefix = Exclude<SalesPrefix, 'salesCategories'>;

export const minutePrefixes: readonly MinutePrefix[] = ['salesDocuments', 'salesDetails'];
const sides = ['Start', 'End'] as const;
const yearsBack = 10;

const messages = {
  incomplete: '请选择完整的开始时间和结束时间',
  tooEarly: '请选择允许年份内的单据时间，最多向前选择10年',
  future: '时间还没到，请把结束时间改到现在以前',
  order: '开始时间晚于结束时间，请重新选择',
  otherRange: '收到的不是所选时间的数据，请重新查询',
};

const isMinutePrefix = (prefix: string): prefix is MinutePrefix => minutePrefixes.some((known) => known === prefix);

/**
 * Tests the shape, whose fixed width is what makes the comparisons by text in query valid.
 */
const isMinute = (text: string): boolean => /^\d{4}-\d\d-\d\dT\d\d:\d\d$/.test(text);

/** Which days are chosen, in words. */
export function showRange(prefix: SalesPrefix): void {
  const label = $(`#${prefix}DateLabel`);
  if (!label) return;
  // A set, so that a range of one day shows its date once.
  const days = new Set([salesValue(prefix, 'Start'), salesValue(prefix, 'End')]);
  label.textContent = [...days].filter(Boolean).join(' 至 ');
}

function prepare(prefix: string, force = false): void {
  if (!isMinutePrefix(prefix)) return;
  const now = buenosAiresTime().slice(0, 16);
  const today = now.slice(0, 10);
  // Counts back calendar years, not ten years to the day: throughout 2026 the first day is
  // 2016-01-01.
  const first = `${Number(now.slice(0, 4)) - yearsBack}-01-01`;
  // Receipts may be asked up to the end of today, the details just up to the present minute.
  const last = prefix === 'salesDocuments' ? `${today}T23:59` : now;
  for (const side of sides) {
    const [day, minute] = [salesField(prefix, side), salesField(prefix, `${side}At`)];
    if (!day || !minute) continue;
    Object.assign(day, { min: first, max: today });
    Object.assign(minute, { min: `${first}T00:00`, max: last });
    const time = prefix === 'salesDocuments' && side === 'End' ? '23:59' : '00:00';
    const chosen = `${day.value || today}T${time}`;
    // A week or a month ends after today, which the query would refuse.
    if (force || (!minute.value && !minute.dataset.minuteInitialized)) minute.value = chosen > last ? last : chosen;
    // Once marked, a field that the user empties stays empty unless force is set, so query reports
    // it as incomplete instead of filling it in silently.
    minute.dataset.minuteInitialized = 'true';
  }
  showRange(prefix);
}

/**
 * The receipts go by whether their panel is open; the details go by their select, and a chosen
 * receipt switches the range off.
 */
function isInUse(prefix: MinutePrefix, hasDocument: boolean): boolean {
  if (prefix === 'salesDocuments') return isCustomRangeOpen(prefix);
  return !hasDocument && salesValue(prefix, 'Range') === 'custom';
}

function query(prefix: string, hasDocument = false): MinuteBounds | null {
  if (!isMinutePrefix(prefix)) return null;
  showRange(prefix);
  if (!isInUse(prefix, hasDocument)) return null;
  // Renews the limits at each query, since the clock has moved on while the page stood open; the
  // checks below read them back as min and max.
  prepare(prefix);
  const [start, end] = [salesField(prefix, 'StartAt'), salesField(prefix, 'EndAt')];
  // Comes first, because an empty or shorter text would make the comparisons that follow
  // meaningless.
  if (!start || !end || !isMinute(start.value) || !isMinute(end.value)) throw new Error(messages.incomplete);
  if (start.value < start.min || end.value < end.min) throw new Error(messages.tooEarly);
  if (start.value > start.max || end.value > end.max) throw new Error(messages.future);
  if (start.value > end.value) throw new Error(messages.order);
  const bounds = {
    start_date: start.value.slice(0, 10),
    end_date: end.value.slice(0, 10),
    start_at: start.value,
    end_at: end.value,
  };
  // The day inputs follow the minutes, so that the label written next shows the days really asked
  // for.
  for (const side of sides) {
    const day = salesField(prefix, side);
    if (day) day.value = side === 'Start' ? bounds.start_date : bounds.end_date;
  }
  showRange(prefix);
  return bounds;
}

const minutePaths: readonly string[] = [salesPaths.documents, salesPaths.dailyTrend, salesPaths.periodComparison];

function verify<Reply>(path: string, reply: Reply): Reply {
  const [route = '', search = ''] = path.split('?', 2);
  // Matching the end of the route allows for anything in front of it. Replies of other reports
  // pass unchecked.
  if (!minutePaths.some((known) => route.endsWith(known))) return reply;
  const asked = new URLSearchParams(search);
  const bounds = ['start_at', 'end_at'];
  if (!bounds.some((name) => asked.has(name))) return reply;
  // get gives null for a bound that wasn't asked for, and the strict comparison then wants null in
  // the reply as well.
  const isSame = isRecord(reply) && bounds.every((name) => reply[name] === asked.get(name));
  if (!isSame) throw new Error(messages.otherRange);
  return reply;
}

export const salesMinuteRange: SalesMinuteRange = Object.freeze({ query, prepare, verify });
