import type { MPPaymentDetail } from '../../../contract/payment-notices';
import { buenosAiresTime } from '../../ui/dates/buenos-aires-time';
import { isDay } from '../../ui/dates/values';
import { percentText } from './amounts';
import { knownFee } from './deductions';
import { dayText, fullTime } from './moments';

type ReleaseState = 'released' | 'pending' | 'overdue' | 'unconfirmed' | 'scheduled';

/** When the money of an income can be spent. */
export interface ReleaseModel {
  readonly state: ReleaseState;
  readonly short: string;
  readonly text: string;
  /** "3月8日", or empty. */
  readonly date: string;
  /** Until then, by the calendar. */
  readonly days: number | null;
  /** Takes the place of the payment's own status. */
  readonly statusLabel: string;
  /** All that is known, with the time. */
  readonly title: string;
}

export const awaitingRelease = '待到账';
const dayMs = 86_400_000;

/** Null for anything but a moment that exists: a guessed date would be a promise. */
export function releaseTime(value: unknown): Date | null {
  const isMoment =
    typeof value === 'string' &&
    /^\d{4}-\d{2}-\d{2}T\d{2}:\d{2}:\d{2}(?:\.\d{1,6})?(?:Z|[+-]\d{2}:\d{2})$/.test(value) &&
    isDay(value.slice(0, 10));
  const time = new Date(isMoment ? value : '');
  return Number.isNaN(time.getTime()) ? null : time;
}

const dayNumber = (time: Date): number => Date.parse(buenosAiresTime(time).slice(0, 10)) / dayMs;

const released: ReleaseModel = {
  state: 'released',
  short: '已到账',
  text: '已到账，可以使用',
  date: '',
  days: null,
  statusLabel: '已到账',
  title: 'Mercado Pago 已把这笔钱转入可用余额',
};

/** Null unless it is an income that went through and stayed whole. */
export function releaseModel(
  payment: Partial<MPPaymentDetail> | null | undefined,
  { now = Date.now() }: { now?: number } = {},
): ReleaseModel | null {
  if (payment?.direction !== 'income' || payment.status !== 'approved' || Number(payment.refunded_minor) > 0)
    return null;
  if (payment.money_release_status === 'released') return released;
  const isPending = payment.money_release_status === 'pending';
  const base: ReleaseModel = {
    state: isPending ? 'pending' : 'unconfirmed',
    short: '等待到账',
    text: '等待到账，官方还没有给出日期',
    date: '',
    days: null,
    statusLabel: isPending ? awaitingRelease : '收款成功',
    title: '官方还没有给出这笔钱可以使用的日期',
  };
  const time = releaseTime(payment.money_release_at);
  if (!time || Number.isNaN(new Date(now).getTime())) return base;
  return time.getTime() <= now ? past(base, time) : ahead(base, time, new Date(now));
}

function past(base: ReleaseModel, time: Date): ReleaseModel {
  const isPending = base.state === 'pending';
  return {
    ...base,
    state: isPending ? 'overdue' : 'unconfirmed',
    short: isPending ? base.short : '到账状态待确认',
    text: isPending ? '预计时间已过，仍在等待到账' : '预计时间已过，到账状态待确认',
    date: `原定${dayText(time)}`,
    title: `官方给出的到账时间是 ${fullTime(time)}（阿根廷时间），还没有确认到账`,
  };
}

function ahead(base: ReleaseModel, time: Date, now: Date): ReleaseModel {
  const days = Math.max(0, dayNumber(time) - dayNumber(now));
  const short = ['预计今天到账', '预计明天到账'][days] ?? `预计 ${days} 天后到账`;
  const date = dayText(time);
  return {
    state: base.state === 'pending' ? 'pending' : 'scheduled',
    short,
    text: `${short} · ${date}`,
    date,
    days,
    statusLabel: base.state === 'pending' ? awaitingRelease : '已安排到账',
    title: `预计 ${fullTime(time)}（阿根廷时间）可以使用`,
  };
}

/** The fee as a share of what was paid. */
export function feeRate(payment: Partial<MPPaymentDetail> | null | undefined): string | null {
  return payment ? percentText(knownFee(payment), payment.amount_minor) : null;
}
