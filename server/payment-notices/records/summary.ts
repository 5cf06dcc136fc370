/*
 * Adds up counted kinds of payment into the summary figures of a records snapshot. Totals,
 * channels, methods and days are of one direction and of approved kinds, while the two breakdowns
 * by direction take in the counted kinds whatever their status. Amounts in different currencies
 * are not added together: the currencies are found first, and rows are then built for one after
 * the other. `groupBy` and `sumOf` do the adding, except for the days, which `chosen.byDay` gives.
 */
import type {
  MPDirectionChannelSummary,
  MPDirectionSummary,
  MPRecordsSnapshot,
  PaymentDirection,
} from '../../../contract/payment-notices';
import type { ChosenPayments, CountedKind } from './chosen-payments';
import { methodOf } from './labels';

type Summary = Pick<
  MPRecordsSnapshot,
  'totals' | 'by_channel' | 'by_method' | 'daily' | 'by_direction' | 'by_direction_channel'
>;

interface Sum {
  count: number;
  success: number;
  kept: number;
}

/** What came in; what went out only where nothing else was asked for: a sum of both would say nothing. */
export function summaryOf(
  chosen: ChosenPayments,
  counted: readonly CountedKind[],
  directions: readonly string[],
): Summary {
  // A lone 'expense' joins to just that word. None at all, 'income', or both ('income,expense')
  // fall to income.
  const direction: PaymentDirection = directions.join() === 'expense' ? 'expense' : 'income';
  const kept = counted.filter(({ kind }) => kind.direction === direction && kind.status === 'approved');
  const currencies = currenciesOf(counted);
  const perCurrency = <Row>(rows: (currency: string) => Row[]): Row[] => currencies.flatMap(rows);
  const ofCurrency = (currency: string): CountedKind[] => kept.filter(({ kind }) => kind.currency === currency);
  return {
    totals: Object.fromEntries(
      currencies.map((currency) => {
        const { kept: amount_minor, count } = sumOf(ofCurrency(currency));
        return [currency, { amount_minor, count }];
      }),
    ),
    by_channel: perCurrency((currency) =>
      groupBy(ofCurrency(currency), ({ kind }) => kind.channel).map(([channel, sum]) => ({
        channel,
        amount_minor: sum.kept,
        currency,
      })),
    ),
    by_method: perCurrency((currency) =>
      groupBy(ofCurrency(currency), ({ kind }) => methodOf(kind.funding_source)).map(([method, sum]) => ({
        method,
        amount_minor: sum.kept,
        currency,
      })),
    ),
    daily: perCurrency((currency) =>
      chosen
        .byDay(ofCurrency(currency).map(({ kind }) => kind))
        .map(({ day, kept: amount_minor }) => ({ date: day, amount_minor, currency })),
    ),
    by_direction: perCurrency((currency) => directionRows(counted, currency)),
    by_direction_channel: perCurrency((currency) =>
      groupBy(
        counted.filter(({ kind }) => kind.currency === currency),
        ({ kind }) => kind.channel,
      ).flatMap(([channel]): MPDirectionChannelSummary[] =>
        directionRows(
          counted.filter(({ kind }) => kind.channel === channel),
          currency,
        ).map((row) => ({ ...row, channel })),
      ),
    ),
  };
}

/** Pesos first, also where nothing was found. */
const currenciesOf = (counted: readonly CountedKind[]): string[] => {
  const found = new Set(counted.map(({ kind }) => kind.currency));
  // With USD and ARS found, the list is ARS, ARS, USD until the outer Set drops the second ARS.
  // With USD alone there is no ARS row.
  return found.size === 0 || found.has('ARS') ? [...new Set(['ARS', ...[...found].sort()])] : [...found].sort();
};

/**
 * Narrows to the currency itself, so a caller may pass the kinds of one channel in several
 * currencies.
 */
function directionRows(counted: readonly CountedKind[], currency: string): MPDirectionSummary[] {
  const ofCurrency = counted.filter(({ kind }) => kind.currency === currency);
  return groupBy(ofCurrency, ({ kind }) => kind.direction).map(([direction, { count, success, kept }]) => {
    const row = { currency, count, success_count: success };
    return direction === 'income'
      ? { ...row, direction, income_minor: kept }
      : { ...row, direction, expense_minor: kept };
  });
}

/**
 * `count` takes in what was not approved, `success` does not. An empty list gives zeros, which is
 * how ARS gets its total where nothing was found.
 */
const sumOf = (counted: readonly CountedKind[]): Sum =>
  counted.reduce(
    (sum, { kind, count, kept }) => ({
      count: sum.count + count,
      success: sum.success + (kind.status === 'approved' ? count : 0),
      kept: sum.kept + kept,
    }),
    { count: 0, success: 0, kept: 0 },
  );

/** The largest amount first. */
function groupBy<Key>(counted: readonly CountedKind[], keyOf: (counted: CountedKind) => Key): [Key, Sum][] {
  // Keys are compared with `===`, so `keyOf` must return a plain value; objects would each form a
  // group of their own. Groups with equal amounts stay in the order in which they were first met.
  const keys = [...new Set(counted.map(keyOf))];
  return keys
    .map((key): [Key, Sum] => [key, sumOf(counted.filter((one) => keyOf(one) === key))])
    .sort(([, a], [, b]) => b.kept - a.kept);
}
