import {
  type PublishedIndexPoint,
  type SalaryIndexKey,
  type SalaryIndexSource,
  type SalaryIndices,
  salaryIndexKeys,
} from '../../contract/payroll';
import type { Day, Month } from '../../contract/values';
import { addDays, storeDay } from '../store/store-time';

/** How a series is published from now on; a journey says it. */
interface SeriesBehaviour {
  /** Its publisher doesn't answer. */
  fails: boolean;
  /** So many months are missing that others have. */
  lagMonths: number;
}

interface DemoSeries {
  /** In January 2020. */
  first: number;
  /** How much it rises in a month on average, and how far a month is from that. */
  rise: number;
  swing: number;
  decimals: number;
  /** Of the month after the one that a figure is for. */
  publishedOn: number;
  sourceUrl: string;
}

const series: Readonly<Record<SalaryIndexKey, DemoSeries>> = {
  ipc: {
    ...{ first: 1_500, rise: 0.023, swing: 0.006, decimals: 4, publishedOn: 14 },
    sourceUrl: 'https://www.indec.gob.ar/indec/web/Nivel4-Tema-3-5-31',
  },
  ripte: {
    ...{ first: 260_000, rise: 0.0215, swing: 0.012, decimals: 2, publishedOn: 24 },
    sourceUrl: 'https://www.argentina.gob.ar/trabajo/seguridadsocial/ripte',
  },
  salary_index: {
    ...{ first: 1_200, rise: 0.0235, swing: 0.008, decimals: 2, publishedOn: 28 },
    sourceUrl: 'https://www.indec.gob.ar/indec/web/Nivel4-Tema-4-31-61',
  },
  icl: {
    ...{ first: 4.5, rise: 0.0225, swing: 0.004, decimals: 2, publishedOn: 0 },
    sourceUrl: 'https://www.bcra.gob.ar/tasas-de-interes/',
  },
};

const shownMonths = 36;
const well: SeriesBehaviour = { fails: false, lagMonths: 0 };

/** Invented figures in place of the official ones, which can't be reached from here. A month's figure never changes. */
export class SalaryIndexSeries {
  private readonly behaviours = new Map<SalaryIndexKey, SeriesBehaviour>();

  behave(key: SalaryIndexKey, behaviour: Partial<SeriesBehaviour>): void {
    this.behaviours.set(key, { ...well, ...behaviour });
  }

  read(now: number): SalaryIndices {
    const sources = salaryIndexKeys.map((key) => [key, this.source(key, storeDay(now))]);
    return { sources: Object.fromEntries(sources) };
  }

  private source(key: SalaryIndexKey, today: Day): SalaryIndexSource {
    const { fails, lagMonths } = this.behaviours.get(key) ?? well;
    const source_url = series[key].sourceUrl;
    if (fails) {
      const failure = { status: 'fetch_failed', availability: 'fetch_failed', error: '官方网站没有回答' } as const;
      return { points: [], publication_date: null, source_url, ...failure };
    }
    const points = key === 'icl' ? dailyPoints(today, lagMonths) : monthlyPoints(key, today, lagMonths);
    const latest = points.at(-1);
    return {
      points,
      publication_date: latest?.publication_date ?? null,
      source_url,
      status: lagMonths > 0 ? 'not_published' : 'demonstration',
      availability: lagMonths > 0 ? 'not_published' : 'available',
      ...(latest?.period ? { latest_period: latest.period } : {}),
      ...(latest?.date ? { latest_date: latest.date } : {}),
    };
  }
}

/** Months are counted from the year 0. */
const monthNumber = (day: Day): number => Number(day.slice(0, 4)) * 12 + Number(day.slice(5, 7)) - 1;
const monthText = (month: number): Month => `${Math.floor(month / 12)}-${String((month % 12) + 1).padStart(2, '0')}`;
const firstMonth = monthNumber('2020-01');

/** The figure between two months lies on the curve between theirs. */
function figureOf(key: SalaryIndexKey, month: number, partOfMonth = 0): number {
  const { first, rise, swing, decimals } = series[key];
  const riseIn = (months: number): number => 1 + rise + swing * Math.sin(months * 1.7 + first);
  let figure = first;
  for (let passed = firstMonth; passed < month; passed += 1) figure *= riseIn(passed);
  return Number((figure * riseIn(month) ** partOfMonth).toFixed(decimals));
}

/** Up to two months ago: by now everybody has published that one. */
function monthlyPoints(key: SalaryIndexKey, today: Day, lagMonths: number): PublishedIndexPoint[] {
  const last = monthNumber(today) - 2;
  return Array.from({ length: shownMonths - lagMonths }, (_, index) => {
    const month = last - shownMonths + 1 + index;
    const publication_date = `${monthText(month + 1)}-${series[key].publishedOn}`;
    return { period: monthText(month), index: figureOf(key, month), publication_date };
  });
}

function dailyPoints(today: Day, lagMonths: number): PublishedIndexPoint[] {
  const points: PublishedIndexPoint[] = [];
  const lastMonth = monthNumber(today) - lagMonths;
  let day = `${monthText(monthNumber(today) - shownMonths)}-01`;
  for (; day <= today && monthNumber(day) <= lastMonth; day = addDays(day, 1)) {
    const partOfMonth = (Number(day.slice(8)) - 1) / 31;
    points.push({ date: day, index: figureOf('icl', monthNumber(day), partOfMonth), publication_date: day });
  }
  return points;
}
