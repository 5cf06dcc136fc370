import type { BankYuanQuote, PesoQuote, PesoSource, YuanMarket, YuanQuote } from '../../contract/tools';
import type { Day, Instant } from '../../contract/values';
import { dollarRate } from '../editor/reference-prices';
import { storeTime } from '../store/store-time';

/**
 * The sources of exchange rates can't be reached from here. Each of these has one price a day, the same at every look,
 * and says every full hour that it still holds.
 */

const hourMs = 3_600_000;
/** The bank's clock; China keeps it all year round. */
const beijingOffsetMs = 8 * hourMs;

const fullHour = (now: number): number => now - (now % hourMs);
const instant = (at: number): Instant => new Date(at).toISOString();
const toStep = (amount: number, step: number): number => Number((Math.round(amount / step) * step).toFixed(4));

/** Beside the dollar that the shop's reference prices follow. */
const pesos = {
  dolarhoy: { share: 1, step: 0.01, spread: 25 },
  bna: { share: 0.975, step: 0.5, spread: 50 },
} as const;

export function pesoQuote(source: PesoSource, now: number): PesoQuote {
  const [day = '', time = ''] = storeTime(fullHour(now)).split(' ');
  const { share, step, spread } = pesos[source];
  const venta = toStep(dollarRate(day) * share, step);
  return {
    compra: toStep(venta - spread, step),
    venta,
    fetched_at: instant(now),
    quote_date: day,
    source_updated_at: time,
  };
}

/** Moves by less than a hundredth within a year. */
function yuanRate(day: Day): number {
  const days = Date.parse(day) / 86_400_000;
  return 7.12 + 0.03 * Math.sin(days / 17) + 0.01 * Math.sin(days * 2.3);
}

const bankClock = (now: number): string => instant(fullHour(now) + beijingOffsetMs);

export function bankYuanQuote(now: number): BankYuanQuote {
  const day = bankClock(now).slice(0, 10);
  return {
    buying_rate: toStep(yuanRate(day) - 0.015, 0.0001),
    selling_rate: toStep(yuanRate(day) + 0.015, 0.0001),
    quote_date: day,
    quote_time: bankClock(now).slice(11, 19),
    market_time: instant(fullHour(now)),
    fetched_at: instant(now),
  };
}

/** How far the markets lie from each other. */
const apart = { tradingview: 0.0004, investing: -0.0003 } as const;

export function marketYuanQuote(source: YuanMarket, now: number): YuanQuote {
  const rate = yuanRate(bankClock(now).slice(0, 10)) + apart[source];
  const market_time = instant(fullHour(now));
  return {
    source,
    rates: {
      cny: { rate: toStep(rate, 0.0001), market_time },
      cnh: { rate: toStep(rate + 0.0012, 0.0001), market_time },
    },
    fetched_at: instant(now),
  };
}
