/*
 * Fills one account's calendar with sample tasks and credentials. The credentials are kept as
 * distances in days from today, so they show the same states whenever this runs; the tasks go in
 * as they stand. Both are written through AccountCalendar.add without the checks that a request
 * goes through, so the tables themselves must hold valid input.
 */
import type { Database } from 'better-sqlite3';
import type { CalendarCredentialInput, CalendarTaskInput } from '../../contract/calendar';
import type { Id } from '../../contract/values';
import { addDays, storeDay } from '../store/store-time';
import { AccountCalendar } from './items';

const monthly = { recurrence_type: 'monthly' } as const;

const tasks: readonly CalendarTaskInput[] = [
  { ...monthly, title: '交房租（alquiler）', monthly_day: 5, notes: '转账后把凭证发给房东。' },
  { ...monthly, title: '交电费（luz）', monthly_day: 8, notes: '账单在收银台下面的蓝色文件夹里。' },
  { ...monthly, title: '缴税（ARCA VEP）', monthly_day: 12, notes: '先向会计要本月的金额，再在 ARCA 网站生成 VEP。' },
  { recurrence_type: 'weekly', title: '清点鸡蛋和奶制品，向批发商订货', weekday: 2, notes: '' },
  {
    recurrence_type: 'yearly',
    title: '预订圣诞货',
    task_date: '2026-11-10',
    notes: '圣诞面包、苹果酒和牛轧糖，晚了就断货。',
  },
];

/** Days from today to the issue and the expiry. */
type Credential = [name: string, issued: number, expiry: number, remind_days: number, notes: string];

/**
 * The first is due, with 6 days left and 15 of reminder; the second ran out 9 days ago; the
 * others, 50 days against 10 and 425 against 60, are neither. The routes test expects exactly
 * these four states, so a changed number may break it.
 */
const credentials: readonly Credential[] = [
  ['灭火器年检（matafuegos）', -359, 6, 15, '店里 4 个，仓库 2 个，一起送检。'],
  ['健康证（carnet sanitario）', -374, -9, 30, 'Lucía 的，要先在网上预约。'],
  ['除虫证明（control de plagas）', -40, 50, 10, ''],
  ['营业许可（habilitación municipal）', -1400, 425, 60, '续办要带租房合同和消防证明。'],
];

/** One soon runs out, and one has. */
export function addDemoCalendar(db: Database, accountId: Id, now: number): void {
  const calendar = new AccountCalendar(db, accountId);
  for (const task of tasks) calendar.add('task', task, now);
  // Negative distances lead into the past.
  const inDays = (days: number): string => addDays(storeDay(now), days);
  for (const [name, issued, expiry, remind_days, notes] of credentials)
    calendar.add<CalendarCredentialInput>(
      'credential',
      {
        ...{ name, remind_days, notes, issued_time: '', expiry_time: '' },
        ...{ issued_date: inDays(issued), expiry_date: inDays(expiry) },
      },
      now,
    );
}
