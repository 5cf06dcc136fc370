/*
 * Turns the editor's fields into schedules, creates them, and draws the list of those that exist.
 * Adding goes in a fixed order: read the fields, ask the server how many are left, then create one
 * after another. Errors of the first two steps come before anything is created and are thrown to
 * the caller. The drawing half is separate and works from the schedules it is given, with keys
 * that carry the schedule's id in data attributes.
 */
import {
  type CrawlerSchedule,
  type CrawlerScheduleRequest,
  mostSchedules,
  purchasePaths,
} from '../../../contract/purchase';
import { html, type Markup, rawHtml } from '../../core/dom';
import { services } from '../../core/services';
import { icon } from '../../ui/look/icons';
import { isUnderWay, stateTag } from '../run-states';
import { wholesalerCards } from '../wholesalers';
import { baIso, nextScheduleIso, scheduledTime, weekdayNames } from './times';

/** What the editor says, one schedule for each chosen day of the week. */
function schedulesIn(controls: HTMLElement): CrawlerScheduleRequest[] {
  const typedIn = (selector: string): string =>
    controls.querySelector<HTMLInputElement | HTMLSelectElement>(selector)?.value ?? '';
  const { supplier = '', branch: fixedBranch = '' } = controls.dataset;
  // A choice in the branch list wins, then the editor's fixed branch. With neither, null is sent
  // instead of an empty text.
  const common = { supplier, branch: typedIn('[data-schedule-branch]') || fixedBranch || null };
  const once = typedIn('[data-schedule-once]');
  switch (typedIn('[data-schedule-repeat]')) {
    case 'daily': {
      // An emptied time field isn't refused here: `baIso` puts the default time in its place.
      const scheduled_for = nextScheduleIso(typedIn('[data-schedule-daily]'));
      return [{ ...common, scheduled_for, repeat_mode: 'daily', weekdays: [] }];
    }
    // Each ticked day has its own time and so its own next moment, hence one schedule per day
    // instead of one with several weekdays.
    case 'weekly':
      return chosenDays(controls).map(({ weekday, time }) => ({
        ...common,
        scheduled_for: nextScheduleIso(time, weekday),
        repeat_mode: 'weekly',
        weekdays: [weekday],
      }));
    default: {
      // "2026-01-06T07:05" splits into day and time. An empty field gives an empty day, which is
      // caught here before a date is built from it.
      const [day, time = ''] = once.split('T');
      if (!day || !time) throw new Error('请选择定时日期和时间。');
      return [{ ...common, scheduled_for: baIso(day, time), repeat_mode: 'once', weekdays: [] }];
    }
  }
}

function chosenDays(controls: Element): { weekday: number; time: string }[] {
  const days = [...controls.querySelectorAll('[data-schedule-weekday]')].flatMap((row) => {
    // The row's only box that can be checked is its tick; without it the row yields nothing and
    // its time is ignored.
    const chosen = row.querySelector<HTMLInputElement>(':checked');
    const time = row.querySelector<HTMLInputElement>('[type="time"]')?.value ?? '';
    return chosen ? [{ weekday: Number(chosen.value), time }] : [];
  });
  if (days.length === 0) throw new Error('请至少选择一天。');
  return days;
}

/**
 * What takes up a place: a repeating schedule whatever became of its last run, a single one only
 * while it is pending or under way. Disabled ones don't, and a missing `enabled` counts as on.
 */
const counts = ({ enabled, repeat_mode, status }: CrawlerSchedule): boolean =>
  enabled !== false && (repeat_mode !== 'once' || status === 'pending' || isUnderWay({ status }));

async function refuseTooMany(schedules: readonly CrawlerScheduleRequest[]): Promise<void> {
  const known = await services.api<CrawlerSchedule[]>(purchasePaths.crawlerSchedules);
  // The schedules all come from one editor, so the first one's supplier stands for the rest.
  const supplier = schedules[0]?.supplier;
  // Counted from a fresh answer of the server, not from the list on the page. With 8 allowed and 7
  // in use, 1 is left and two new ones are refused together, before either is created.
  const left = mostSchedules - known.filter((schedule) => schedule.supplier === supplier && counts(schedule)).length;
  if (schedules.length > left) {
    // More may exist than are allowed; then `left` is negative and the message says 0.
    throw new Error(`每个供应商最多 ${mostSchedules} 个定时，还可以添加 ${Math.max(0, left)} 个。`);
  }
}

/** Creates what the editor around this button says. */
export async function addSchedulesFromEditor(button: HTMLButtonElement): Promise<void> {
  const controls = button.closest<HTMLElement>('[data-schedule-controls]');
  if (!controls) return;
  const schedules = schedulesIn(controls);
  await refuseTooMany(schedules);
  try {
    // Sent one at a time, so a failure stops those that follow, while the earlier ones stay
    // created.
    for (const schedule of schedules) {
      await services.api(purchasePaths.crawlerSchedules, { method: 'POST', json: schedule });
    }
    services.notice(schedules.length > 1 ? `已添加 ${schedules.length} 个定时采集` : '定时采集已添加');
  } finally {
    // Also those that were created before one failed. The panel itself says when it can't be read.
    await services.loadSchedules().catch(() => {});
  }
}

function crawlerRepeatLabel({ repeat_mode, weekdays }: CrawlerSchedule): string {
  if (repeat_mode === 'daily') return '每天';
  // Days [0, 2] read "周一、周三". An empty list joins to an empty text and falls back to "每周".
  if (repeat_mode === 'weekly') return weekdays.map((day) => weekdayNames[day]).join('、') || '每周';
  return '执行一次';
}

function scheduleItem(schedule: CrawlerSchedule): Markup {
  const { id, branch, scheduled_for, repeat_mode, enabled, status, error } = schedule;
  const repeats = repeat_mode !== 'once';
  const isOff = enabled === false;
  const tag = isOff ? html`<span class="state plain">已停用</span>` : stateTag(status);
  // `data-enables` holds the state that a press would bring about: "true" on a disabled schedule.
  // A single schedule can't be switched, only deleted.
  const keys = html`${repeats && html`<button class="key dense" type="button" data-toggle-schedule="${id}" data-enables="${isOff}">${isOff ? '启用' : '停用'}</button>`}
    <button class="key dense icon-only" type="button" data-delete-schedule="${id}" aria-label="删除定时">${rawHtml(icon('trash', 'small'))}</button>`;
  // For a repeating schedule the time is that of the next run but the status that of the last, so
  // each gets a word to say so. While a run is pending or under way the second word is left out,
  // and under way the keys are missing too.
  return html`<li>
    <div>
      <b>${crawlerRepeatLabel(schedule)}</b>
      <span>${repeats && !isOff && '下次 '}${scheduledTime(scheduled_for)}${isChoice(schedule) && ` · ${branch}`}</span>
      <span class="crawler-schedule-state">${repeats && !isOff && isOver(status) && '上次'}${tag}</span>
      ${error && html`<p class="crawler-error">${error}</p>`}
    </div>
    ${!isUnderWay({ status }) && html`<span class="crawler-schedule-keys">${keys}</span>`}
  </li>`;
}

/**
 * Neither waiting nor running, so the status tells how a run ended.
 */
const isOver = (status: CrawlerSchedule['status']): boolean => status !== 'pending' && !isUnderWay({ status });

/** A wholesaler's only branch needn't be named. */
const isChoice = ({ supplier }: CrawlerSchedule): boolean =>
  (wholesalerCards.find(({ key }) => key === supplier)?.branches?.names.length ?? 0) > 1;

export const crawlerScheduleHtml = (schedules: readonly CrawlerSchedule[]): Markup =>
  schedules.length > 0 ? html`${schedules.map(scheduleItem)}` : html`<li class="note">尚无预约</li>`;
