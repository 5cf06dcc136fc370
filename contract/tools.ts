import type { Day, Instant } from './values';

/** Each `yuanRate` names its source: `?source=tradingview`. */
export const ratePaths = {
  dolarHoy: '/api/dolar-hoy',
  bnaRate: '/api/bna-rate',
  bocRate: '/api/boc-rate',
  yuanRate: '/api/yuan-rate',
} as const;

export const pesoSources = ['dolarhoy', 'bna'] as const;
export type PesoSource = (typeof pesoSources)[number];

export const yuanMarkets = ['tradingview', 'investing'] as const;
export type YuanMarket = (typeof yuanMarkets)[number];
export type YuanSource = 'boc' | YuanMarket;

/** Pesos for one dollar. */
export interface PesoQuote {
  /** For whoever sells dollars. */
  compra: number;
  /** For whoever buys them. */
  venta: number;
  /** When the server read the source. */
  fetched_at: Instant;
  /** The source's own date and time of day. */
  quote_date?: Day;
  source_updated_at?: string;
}

/** Yuan for one dollar that is transferred, not cash: the bank names them for a hundred. */
export interface BankYuanQuote {
  buying_rate: number;
  selling_rate: number;
  /** The bank's own date and time of day, in Beijing. */
  quote_date: Day;
  quote_time: string;
  market_time: Instant;
  fetched_at: Instant;
}

export interface MarketRate {
  rate: number;
  market_time: Instant;
}

/** Yuan for one dollar, in mainland China and, where the source has it, outside. */
export interface YuanQuote {
  source: YuanSource;
  rates: { cny: MarketRate; cnh?: MarketRate };
  fetched_at: Instant;
}
